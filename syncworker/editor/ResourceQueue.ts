import { Logger } from "../../base/index.ts";
import { OrvSdkError } from "../../sdk/index.ts";
import { type CacheDb, nameOfPath, type QueueRow, type ResourceRef, type ResQueueDb } from "./resourceDb.ts";
import type { ResourceService } from "./ResourceService.ts";

const FIRST_RETRY_MS = 1000;
const LONGEST_RETRY_MS = 30_000;
/** A file that is neither here nor there may still come from the device that has it, but not for ever. */
const MISSING_PATIENCE_MS = 30 * 86_400_000;
/** Too large, or of a forbidden type: asking again would change nothing. */
const FINAL_REFUSALS = new Set([413, 415]);
/** Nobody may add a file to a note that is in the trash, or where they have lost the right. Both can change. */
const REFUSED_REST_MS = 600_000;
const MOST_AT_ONCE = 4;

/** "held" when the service has the file, its answer when it never will, and "waiting" when it is tried again. */
export type Delivery = "held" | "waiting" | Response;

async function isConfirmation(response: Response): Promise<boolean> {
  const names: unknown = response.ok ? await response.json() : undefined;
  return Array.isArray(names) && names.length > 0;
}

/** Who may not even read the note gets no token for it. */
function toRefusal(error: unknown): Response {
  if (OrvSdkError.isRefusal(error)) return new Response(null, { status: 403 });
  throw error;
}

/**
 * Brings files to the editing service. A row stays until the service has confirmed the file, through any restart. The
 * browser's idea of being online is not asked: a server on this machine answers without a network, and a far one may not
 * with one.
 */
export class ResourceQueue {
  private readonly deliveries = new Map<number, Promise<Delivery>>();
  /** Until when the rows rest that were refused, by id. */
  private readonly resting = new Map<number, number>();
  private running: Promise<void> | undefined;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private retryMs = FIRST_RETRY_MS;
  private isStopped = false;

  constructor(
    private readonly rows: ResQueueDb,
    private readonly cache: CacheDb,
    private readonly service: ResourceService,
    private readonly onRefused: (ref: ResourceRef, answer: Response) => Promise<void>,
  ) {}

  get isBusy(): boolean {
    return this.deliveries.size > 0;
  }

  /** Resolves when the row is stored, with the first attempt under way. */
  async add(ref: ResourceRef): Promise<{ delivery: Promise<Delivery> }> {
    const row = await this.rows.add(ref);
    this.retryMs = FIRST_RETRY_MS;
    // An attempt that is running may have found no bytes yet.
    const earlier = this.deliveries.get(row.id) ?? Promise.resolve("waiting");
    return { delivery: earlier.then((outcome) => (outcome === "waiting" ? this.deliver(row) : outcome)) };
  }

  /** Tries every row once, and arranges the next run while any remains. It never fails. */
  processResQueue(): Promise<void> {
    this.running ??= this.deliverAll()
      .catch((err: unknown) => Logger.error("processResQueue failed", { err }))
      .finally(() => (this.running = undefined));
    return this.running;
  }

  /** Tries the files of one note once. */
  async sendFiles(appId: string, docId: string): Promise<void> {
    const rows = (await this.rows.getAll()).filter((row) => row.appId === appId && row.docId === docId);
    await Promise.all(rows.map((row) => this.deliver(row)));
  }

  stop(): void {
    this.isStopped = true;
    clearTimeout(this.timer);
  }

  private async deliverAll(): Promise<void> {
    const rows = (await this.rows.getAll()).filter(({ id }) => (this.resting.get(id) ?? 0) <= Date.now());
    const work = async () => {
      for (let row = rows.shift(); row; row = rows.shift()) await this.deliver(row);
    };
    await Promise.all(Array.from({ length: MOST_AT_ONCE }, work));
  }

  private deliver(row: QueueRow): Promise<Delivery> {
    const delivery =
      this.deliveries.get(row.id) ??
      this.attempt(row)
        .catch((err: unknown): Delivery => {
          Logger.error("processResQueueItem failed", { err });
          this.runLater();
          return "waiting";
        })
        .finally(() => this.deliveries.delete(row.id));
    this.deliveries.set(row.id, delivery);
    return delivery;
  }

  private async attempt(queued: QueueRow): Promise<Delivery> {
    const baseURL = await this.service.findServer(queued.appId);
    // It waits for its own user to sign in again.
    if (!baseURL) return "waiting";
    // The server may have got another address since, such as one with HTTPS.
    const row = { ...queued, baseURL };
    const answer = await this.service.query(row).catch(toRefusal);
    if (await isConfirmation(answer)) return this.finish(row, "held");

    const isOld = Date.now() - row.addedMs > MISSING_PATIENCE_MS;
    if (answer.status === 403) {
      this.resting.set(row.id, Date.now() + REFUSED_REST_MS);
      return isOld ? this.finish(row, "waiting") : "waiting";
    }
    const cached = await this.cache.get(nameOfPath(row.hash));
    if (cached && answer.ok) {
      const receipt = await this.service.upload(row, cached.data);
      if (FINAL_REFUSALS.has(receipt.status)) {
        await this.onRefused(row, receipt);
        return this.finish(row, receipt);
      }
      if (await isConfirmation(receipt)) return this.finish(row, "held");
    }
    if (!cached && isOld) return this.finish(row, "waiting");
    this.runLater();
    return "waiting";
  }

  private async finish(row: QueueRow, outcome: Delivery): Promise<Delivery> {
    await this.rows.delete(row.id);
    return outcome;
  }

  private runLater(): void {
    if (this.timer || this.isStopped) return;
    this.timer = setTimeout(() => {
      this.timer = undefined;
      // A run that is still going has passed the row that asked for this one.
      void Promise.resolve(this.running).then(() => this.processResQueue());
    }, this.retryMs);
    this.retryMs = Math.min(this.retryMs * 2, LONGEST_RETRY_MS);
  }
}

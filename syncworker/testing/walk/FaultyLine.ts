import { Emitter } from "../../../base/index.ts";

/**
 * - cut: this request and all after it never arrive
 * - lost: the server handles it, but the answer never comes
 * - doubled: the server gets it twice
 * - late: the answer, and the whole sync with it, waits until `release`
 * - killed: the worker is stopped after the server has handled it
 */
type FaultKind = "cut" | "lost" | "doubled" | "late" | "killed";

export interface Fault {
  kind: FaultKind;
  /** So many requests get through before it. */
  after: number;
  /** Only requests whose method and address have this part are counted. */
  path: string;
}

/** In the name or the title of what can't be sent while `refusesFile` is set. */
export const UNSENDABLE = "unsendable";

/** A worker's line to the server, which commits one fault in each sync. */
export class FaultyLine {
  readonly events = new Emitter<{ request: []; stalled: []; kill: []; released: [] }>();
  refusesFile = false;
  private fault: Fault | undefined;
  private state: "open" | "cut" | "stalled" = "open";
  private readonly underWay = new Set<Promise<unknown>>();

  plan(fault: Fault | undefined): void {
    this.fault = fault && { ...fault };
    this.state = "open";
  }

  release(): void {
    this.plan(undefined);
    this.events.emit("released");
  }

  readonly send = async (
    request: () => Promise<Response>,
    url: string,
    { method, body }: RequestInit,
  ): Promise<Response> => {
    await this.whileStalled();
    if (this.state === "cut") throw new TypeError("Failed to fetch");
    if (this.refusesFile && body instanceof FormData && body.get("objId") === UNSENDABLE) {
      return new Response("", { status: 413 });
    }

    this.events.emit("request");
    const kind = this.faultFor(`${method} ${url}`);
    if (kind === "cut" || kind === "killed") this.state = "cut";
    if (kind === "late") this.state = "stalled";
    if (kind === "doubled") await this.deliver(request);
    const answer = kind === "cut" ? undefined : await this.deliver(request);
    if (kind === "killed") this.events.emit("kill");
    if (kind === "late") {
      // The server must be at rest before the walk goes on, or the judge's times would be wrong.
      await Promise.allSettled(this.underWay);
      if (this.state === "stalled") this.events.emit("stalled");
      await this.whileStalled();
    }
    if (!answer || kind === "lost" || kind === "killed") throw new TypeError("Failed to fetch");
    return answer;
  };

  /** Waits for the requests of a sync that has already failed. */
  async drain(): Promise<void> {
    await Promise.allSettled(this.underWay);
  }

  private faultFor(request: string): FaultKind | undefined {
    const { fault } = this;
    if (!fault || !request.includes(fault.path) || fault.after-- > 0) return undefined;
    this.fault = undefined;
    return fault.kind;
  }

  private async deliver(request: () => Promise<Response>): Promise<Response> {
    const answer = request();
    this.underWay.add(answer);
    try {
      return await answer;
    } catch (failure) {
      // The machine is offline, so there is no answer to be late with.
      if (this.state === "stalled") this.release();
      throw failure;
    } finally {
      this.underWay.delete(answer);
    }
  }

  private async whileStalled(): Promise<void> {
    if (this.state !== "stalled") return;
    await new Promise<void>((resolve) => {
      const stop = this.events.on("released", () => {
        stop();
        resolve();
      });
    });
  }
}

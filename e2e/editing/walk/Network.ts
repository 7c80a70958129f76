import { mapValues } from "es-toolkit";
import { EditingService } from "../../../server/editing/EditingService.ts";
import type { EditorSocket } from "../../../server/editing/EditorSocket.ts";
import { Database } from "../../../server/store/Database.ts";
import type { Random } from "./Random.ts";
import type { VirtualClock } from "./VirtualClock.ts";

export const NOTE = { kbGuid: "kb", docGuid: "the-note" };

/** One direction of a socket: what arrives, arrives in order. */
class Pipe {
  isBroken = false;
  /** Nothing that is sent from now on arrives before this time. */
  freeAt = 0;

  constructor(private readonly network: Network) {}

  send(deliver: () => void): void {
    const { clock, random } = this.network;
    this.freeAt = Math.max(this.freeAt, clock.now + random.below(this.network.slowestMs));
    clock.after(this.freeAt - clock.now, () => this.isBroken || deliver());
  }
}

/** A websocket as the client sees it, with the wire and the service's end behind it. */
export class SimulatedSocket extends EventTarget {
  static readonly CLOSING = 2;
  readyState = 0;
  readonly bufferedAmount = 0;
  readonly up: Pipe;
  readonly down: Pipe;
  /** Called right after a write has left. */
  onWriteSent = () => {};
  private serviceEnd: EditorSocket | undefined;

  constructor(
    private readonly network: Network,
    isReachable: boolean,
  ) {
    super();
    this.up = new Pipe(network);
    this.down = new Pipe(network);
    this.up.send(() => {
      this.serviceEnd = isReachable
        ? network.service?.connect(NOTE, {
            send: (data) => this.answer(data),
            close: () => this.down.send(() => this.drop()),
          })
        : undefined;
      this.down.send(() => {
        if (!this.serviceEnd) return this.drop();
        if (this.readyState !== 0) return;
        this.readyState = 1;
        this.dispatchEvent(new Event("open"));
      });
    });
  }

  send(text: string): void {
    const copies = this.network.random.chance(this.network.doubledPercent) ? 2 : 1;
    for (let copy = 0; copy < copies; copy++) this.up.send(() => this.serviceEnd?.receive(text));
    if (text.startsWith('{"a":"op"')) this.onWriteSent();
  }

  /** What was sent before still arrives. */
  close(): void {
    this.up.send(() => this.serviceEnd?.close());
    this.drop();
  }

  /** The client learns that the socket is gone. */
  drop(): void {
    if (this.readyState === 3) return;
    this.readyState = 3;
    this.down.isBroken = true;
    this.dispatchEvent(Object.assign(new Event("close"), { code: 1006, reason: "" }));
  }

  /** Whatever is on its way is lost, and neither end is told. */
  goSilent(): void {
    this.up.isBroken = this.down.isBroken = true;
  }

  private answer(data: string): void {
    const copies = this.network.random.chance(this.network.doubledPercent) ? 2 : 1;
    for (let copy = 0; copy < copies; copy++)
      this.down.send(() => this.dispatchEvent(new MessageEvent("message", { data })));
  }
}

/** The real editing service over a database in memory, and the wires that lead to it. */
export class Network {
  service: EditingService | undefined;
  slowestMs: number;
  doubledPercent: number;
  failingRequestPercent: number;
  /** Tokens end in this number; raising it expires them all. */
  tokenGeneration = 0;
  /** The service that starts next takes no users. */
  isCrowded = false;
  /** Users who may only read. */
  readers = new Set<string>();
  /** Users who may not even read. */
  outsiders = new Set<string>();
  /** Nobody writes in a note that lies in the trash. */
  isTrashed = false;
  private readonly db = new Database(":memory:");
  private sockets: SimulatedSocket[] = [];

  constructor(
    readonly clock: VirtualClock,
    readonly random: Random,
  ) {
    this.slowestMs = random.pick([5, 60, 400]) ?? 5;
    this.doubledPercent = random.pick([0, 10]) ?? 0;
    this.failingRequestPercent = random.pick([0, 25]) ?? 0;
    this.startService();
  }

  startService(): EditingService {
    return (this.service ??= new EditingService({
      db: this.db,
      verify: (token) => this.verify(token),
      onChanged() {},
      maxUsers: this.isCrowded ? 0 : undefined,
    }));
  }

  /** As a kill does: nothing is flushed or closed. */
  killService(): void {
    this.service = undefined;
    for (const socket of this.sockets.splice(0)) {
      socket.goSilent();
      this.clock.after(this.random.below(500), () => socket.drop());
    }
  }

  /** @returns what brings the service back with the database as it is now. */
  backUp(): () => void {
    const tables = ["editorDocs", "editorStates", "editorOps", "editorVersions"].map((name) => ({
      name,
      rows: this.db.all<Record<string, string | ArrayBuffer>>(`SELECT * FROM ${name}`),
    }));
    const { readers, outsiders, isTrashed } = this;
    const rights = structuredClone({ readers, outsiders, isTrashed });
    return () => {
      this.killService();
      Object.assign(this, rights);
      for (const { name, rows } of tables) {
        this.db.run(`DELETE FROM ${name}`);
        for (const row of rows)
          this.db.insert(
            name,
            mapValues(row, (value) => (typeof value === "object" ? new Uint8Array(value) : value)),
          );
      }
      this.startService();
    };
  }

  track(socket: SimulatedSocket): void {
    this.sockets.push(socket);
  }

  permissionOf(userId: string): "r" | "w" {
    return this.isTrashed || this.readers.has(userId) ? "r" : "w";
  }

  tokenFor(userId: string): string {
    return [userId, this.tokenGeneration, this.permissionOf(userId)].join("/");
  }

  async fetch(url: string, init: RequestInit, isReachable: () => boolean): Promise<Response> {
    await this.clock.sleep(this.random.below(this.slowestMs));
    const { service } = this;
    if (!service || !isReachable() || this.random.chance(this.failingRequestPercent))
      throw new TypeError("Failed to fetch");
    const { pathname, searchParams } = new URL(url);
    const status = this.verify(new Headers(init.headers).get("x-brindle-token") ?? "") ? 200 : 403;
    const version = /\/versions\/(\d+)$/.exec(pathname)?.[1];
    const data = version && service.versions.dataAt(NOTE, Number(version));
    const body = pathname.endsWith("/ops")
      ? await service.history(NOTE, Number(searchParams.get("from")), Number(searchParams.get("to")))
      : version
        ? { data: JSON.stringify(data) }
        : { read: "read" };
    const text = JSON.stringify(body);
    await this.clock.sleep(this.random.below(this.slowestMs * 3));
    // A real response would be read on the real event loop.
    return { status: version && !data ? 404 : status, json: () => Promise.resolve(JSON.parse(text)) } as Response;
  }

  close(): void {
    void this.db.close();
  }

  /** A token gives no more than it was made for, and no more than its user may do now. */
  private verify(token: string) {
    const [userId = "", generation, issued] = token.split("/");
    const permission = issued === "r" ? "r" : this.permissionOf(userId);
    const isGood = generation === String(this.tokenGeneration) && !this.outsiders.has(userId);
    return isGood ? { userId, displayName: userId, permission } : undefined;
  }
}

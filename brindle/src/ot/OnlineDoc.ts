import type { Connection } from "sharedb/lib/client/index.js";
import { Emitter } from "../../../base/index.ts";
import { genId, type DocData } from "../../../commons/index.ts";
import type { OpRecord, ServerSnapshot, WriteId } from "./service/records.ts";

export interface WriteError {
  code?: string | number;
  message: string;
}

interface OnlineDocEvents {
  /** The answer to `subscribe`. Records from its version on follow, not always in order. */
  snapshot: [snapshot: ServerSnapshot];
  /** A write of anybody, or, without `op`, `create` and `del`, the acknowledgement of one that we sent. */
  record: [record: OpRecord];
  /** `write` is empty when it was a read that failed. */
  failure: [error: WriteError, write: WriteId];
}

interface Frame extends OpRecord {
  a?: string;
  id?: string;
  c?: string;
  d?: string;
  data?: { v: number; data?: DocData };
  error?: WriteError;
}

/**
 * The service's document during one connection: it sends writes and reports the history as it grows.
 *
 * It speaks the library's protocol but does without the library's own document class. That class keeps a queue of
 * unconfirmed writes, transforms them and sends them again by itself, whereas ours lie in the offline database, where
 * several pages share them; with two queues an edit would go out twice. The frames are the reason why the library's
 * version is pinned.
 */
export class OnlineDoc extends Emitter<OnlineDocEvents> {
  /** Comes back in the answer. An answer to an earlier subscription would pass off an old state as the present. */
  private readonly subscriptionId = genId();
  private isFetching = false;

  constructor(
    private readonly connection: Connection,
    private readonly collection: string,
    private readonly id: string,
  ) {
    super();
    connection.on("receive", this.receive);
  }

  subscribe(): void {
    this.send({ a: "s", id: this.subscriptionId });
  }

  /** Asks for the records from a version on, to close a gap. */
  fetchFrom(v: number): void {
    if (this.isFetching) return;
    this.isFetching = true;
    this.send({ a: "f", v });
  }

  /** The service transforms the write over what came after `v`, and takes one `src` and `seq` only once. */
  submit(write: OpRecord): void {
    this.send({ a: "op", ...write });
  }

  destroy(): void {
    this.connection.off("receive", this.receive);
    this.removeAllListeners();
  }

  private send(frame: object): void {
    this.connection.send({ ...frame, c: this.collection, d: this.id });
  }

  private readonly receive = (request: { data: unknown }): void => {
    if (!request.data) return;
    const { a: action, id, c, d, data: snapshot, error, ...record } = request.data as Frame;
    if (id !== this.subscriptionId && (c !== this.collection || d !== this.id)) return;
    if (action === "f") this.isFetching = false;
    if (error) this.emit("failure", error, { src: record.src, seq: record.seq });
    else if (action === "op") this.emit("record", record);
    else if (id === this.subscriptionId && snapshot)
      this.emit("snapshot", { v: snapshot.v, data: snapshot.data ?? null });
  };
}

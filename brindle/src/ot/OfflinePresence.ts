import type { LocalPresence, Presence } from "sharedb/lib/client/index.js";
import { Emitter, type Disposer } from "../../../base/index.ts";
import { genId } from "../../../commons/index.ts";
import type { AuthConnection } from "./AuthConnection.ts";

/** A document's presence channel. It is joined whenever the link is up; what is sent at other times is dropped. */
export class OfflinePresence extends Emitter<{ receive: [value: unknown] }> {
  private onlinePresence: Presence<unknown> | undefined;
  private localPresence: LocalPresence<unknown> | undefined;
  private readonly stopListening: Disposer;

  constructor(
    private readonly channel: string,
    private readonly link: AuthConnection,
  ) {
    super();
    // Once is enough: after a reconnection the library subscribes again by itself.
    this.stopListening = link.connected ? () => {} : link.events.once("connected", () => this.join());
    if (link.connected) this.join();
  }

  /** A value that `isState` is repeated to those who join later, until the next such value; others are said once. */
  submit(value: unknown, isState: boolean): void {
    const local = this.localPresence;
    if (!local) return;
    const state = isState ? value : local.value;
    if (this.link.connected) local.submit(value);
    local.value = state;
  }

  disconnet(): void {
    this.stopListening();
    this.removeAllListeners();
    if (this.link.connected) this.onlinePresence?.destroy();
    this.onlinePresence = this.localPresence = undefined;
  }

  private join(): void {
    const warn = (error: { message: string }) => console.warn(`OfflinePresence - ${error.message}`);
    const presence = (this.onlinePresence = this.link.getPresence(this.channel));
    presence.on("error", warn);
    presence.on("receive", (_id, value) => this.emit("receive", value));
    presence.subscribe();
    this.localPresence = presence.create(genId());
    this.localPresence.on("error", warn);
  }
}

import type { LocalPresence, Presence } from "sharedb/lib/client/index.js";
import { Emitter, type Disposer } from "../../../base/index.ts";
import { genId } from "../../../commons/index.ts";
import type { AuthConnection } from "./AuthConnection.ts";
import type { OfflineConnection } from "./OfflineConnection.ts";

/** A document's presence channel. It is joined whenever the link is up; what is sent at other times is dropped. */
export class OfflinePresence extends Emitter<{ receive: [value: unknown] }> {
  private onlinePresence: Presence<unknown> | undefined;
  private localPresence: LocalPresence<unknown> | undefined;
  private readonly stopListening: Disposer;
  private joinedLink: AuthConnection | undefined;

  constructor(
    private readonly channel: string,
    private readonly connection: OfflineConnection,
  ) {
    super();
    this.stopListening = connection.events.on("connected", () => this.join());
    if (connection.connected) this.join();
  }

  /** A value that `isState` is repeated to those who join later, until the next such value; others are said once. */
  submit(value: unknown, isState: boolean): void {
    const local = this.localPresence;
    if (!local) return;
    const state = isState ? value : local.value;
    if (this.connection.connected) local.submit(value);
    local.value = state;
  }

  disconnet(): void {
    this.stopListening();
    this.removeAllListeners();
    if (this.connection.connected) this.onlinePresence?.destroy();
    this.onlinePresence = this.localPresence = undefined;
  }

  /** Once for each link is enough: after a reconnection the library subscribes again by itself. */
  private join(): void {
    const { actualConnection: link } = this.connection;
    if (link === this.joinedLink) return;
    this.joinedLink = link;
    const warn = (error: { message: string }) => console.warn(`OfflinePresence - ${error.message}`);
    const presence = (this.onlinePresence = link.getPresence(this.channel));
    presence.on("error", warn);
    presence.on("receive", (_id, value) => this.emit("receive", value));
    presence.subscribe();
    this.localPresence = presence.create(genId());
    this.localPresence.on("error", warn);
  }
}

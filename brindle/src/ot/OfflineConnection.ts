import { Emitter, toErrorMessage } from "../../../base/index.ts";
import { assert, genId } from "../../../commons/index.ts";
import type { EditorAuth } from "../interface/EditorAuth.ts";
import { AuthConnection, type ConnectionEvents, HttpAuthError, type ReAuthFunc } from "./AuthConnection.ts";
import { OfflineDoc } from "./OfflineDoc.ts";
import { OfflinePresence } from "./OfflinePresence.ts";
import { browserHost, type PageHost } from "./PageHost.ts";
import { readFromTokenCache, updateTokenCache } from "./tokenCache.ts";
import { retryDelayMs, waitForCondition } from "./waiting.ts";

/** Stands in until a token is known: without a network the sync worker answers uploads, and it needs none. */
const NO_TOKEN = "offline";

/**
 * The connection of one document, usable at once whether or not there is a network. It serves the document from this
 * device and starts the link to the editing service as soon as that is possible. Whatever ends a link, another follows.
 */
export class OfflineConnection {
  /** Of this link and those that follow it. */
  readonly events = new Emitter<ConnectionEvents>();
  /** Replaced when it has ended. */
  actualConnection: AuthConnection;
  /** Names what is written on this page, here and at the service. */
  readonly clientId = genId();
  resourceToken: string | null = null;
  /** The editor token last known. */
  token = NO_TOKEN;
  ended = false;

  /** The record with which the link is started. Its token is emptied when the service refuses it. */
  private authMessage: EditorAuth | undefined;
  private offlineDoc: OfflineDoc | undefined;
  private failedStarts = 0;
  private isTokenRefused = false;
  private stopWaiting = () => {};

  /** `owner` is the user whose copy on this device is served. */
  constructor(
    readonly url: string,
    private reAuthFunc: ReAuthFunc | undefined,
    readonly host: PageHost = browserHost,
    readonly owner?: string,
  ) {
    this.actualConnection = new AuthConnection(url, reAuthFunc, host, this.events, this.clientId);
    this.events.on("auth", (auth) => {
      this.token = auth.token;
      updateTokenCache(auth);
    });
    this.events.on("resctoken", (resourceToken) => (this.resourceToken = resourceToken));
    this.events.on("connected", () => (this.failedStarts = 0));
    this.events.on("ended", () => {
      if (this.ended) return;
      this.actualConnection = new AuthConnection(url, this.reAuthFunc, host, this.events, this.clientId);
      this.tryAgain();
    });
  }

  get isReachable(): boolean {
    return this.host.isOnline(this.url);
  }

  get connected(): boolean {
    return this.actualConnection.connected;
  }

  /** Authenticates over HTTP, which yields the resource token; opens no socket. */
  auth(record: EditorAuth): Promise<{ read: string }> {
    if (record.token) this.token = record.token;
    return this.actualConnection.auth(record);
  }

  /** Starts the link in the background. */
  init(record: EditorAuth): void {
    assert(record.appId && record.docId, "no appId or docId");
    this.authMessage = record;
    if (record.token) this.token = record.token;
    void this.tryInitActualConnection();
  }

  waitForConnected(timeoutMs?: number): Promise<void> {
    return waitForCondition(() => this.connected || this.ended, "waitForConnected", timeoutMs);
  }

  get(collection: string, id: string): OfflineDoc {
    return (this.offlineDoc ??= new OfflineDoc(collection, id, this));
  }

  getPresence(channel: string): OfflinePresence {
    return new OfflinePresence(channel, this);
  }

  /** Gives up the document, which first stores its edits and, if it can, gets them confirmed; then ends the link. */
  async end(logout: boolean): Promise<void> {
    if (this.ended) return;
    this.ended = true;
    this.reAuthFunc = undefined;
    this.stopWaiting();
    const wasLastPage = (await this.offlineDoc?.destroy()) ?? true;
    // The session is a cookie of the browser: another page that shows the note still loads its pictures with it.
    this.actualConnection.end(logout && wasLastPage);
    this.events.removeAllListeners();
  }

  private async tryInitActualConnection(): Promise<void> {
    this.stopWaiting();
    if (this.ended) return;
    if (!this.isReachable) return this.tryAgain();
    try {
      const record = await this.findAuthRecord();
      if (!this.ended) await this.actualConnection.init(record);
    } catch (error) {
      console.warn(`OfflineConnection - cannot connect - ${toErrorMessage(error)}`);
      if (error instanceof HttpAuthError && this.authMessage) {
        this.authMessage = { ...this.authMessage, token: "" };
        this.isTokenRefused = true;
      }
      if (!this.ended) this.tryAgain();
    }
  }

  /** After a while that grows with each failure, and at once when the network changes. */
  private tryAgain(): void {
    const start = () => void this.tryInitActualConnection();
    const timer = setTimeout(start, retryDelayMs(++this.failedStarts));
    const stopListening = this.host.onNetworkChange(start);
    this.stopWaiting = () => {
      clearTimeout(timer);
      stopListening();
    };
  }

  private async findAuthRecord(): Promise<EditorAuth> {
    assert(this.authMessage, "not initialised");
    if (this.authMessage.token) return this.authMessage;
    // After a refusal the worker's cache probably holds the very token that was refused.
    const asksCache = !(this.isTokenRefused && this.reAuthFunc);
    const cached = asksCache ? await readFromTokenCache(this.authMessage.appId, this.authMessage.docId) : undefined;
    // The worker serves whoever is signed in by now, and the owner's edits must not go out in that name.
    const isUsable = cached?.token && (!this.owner || cached.userId === this.owner);
    const record = isUsable ? cached : await this.reAuthFunc?.();
    if (!record?.token) throw new Error("no token and no reauth function");
    this.token = record.token;
    return (this.authMessage = record);
  }
}

import { clamp } from "es-toolkit";
import ReconnectingWebSocket from "reconnecting-websocket";
import { Connection, type Presence } from "sharedb/lib/client/index.js";
import { type Disposer, Emitter, toErrorMessage } from "../../../base/index.ts";
import { assert, genId, MERGE_RULES, type DocData } from "../../../commons/index.ts";
import type { EditorAuth } from "../interface/EditorAuth.ts";
import { OnlineDoc } from "./OnlineDoc.ts";
import type { PageHost } from "./PageHost.ts";
import type { OpRecord } from "./service/records.ts";
import { baseUrlHeader, getBaseURL, TOKEN_HEADER_KEY } from "./service/request.ts";
import {
  AuthError,
  MaxUserError,
  RequestReloadError,
  toNumberedError,
  type NumberedError,
} from "./service/serviceErrors.ts";

const TICK_MS = 1000;
const PING_AFTER_MS = 50_000;
const RECONNECT_AFTER_MS = 150_000;
/** For a sign of life from a socket that is older than the present network, behind what it still has to send. */
const SIGN_OF_LIFE_MS = 20_000;
const SLOWEST_BYTES_PER_MS = 10;
/**
 * For three round trips of more than two seconds, as by satellite. An address that doesn't answer is asked again after 1, 3
 * and 7 s, and then only after 15: with a longer limit, people would wait longer when the network is back.
 */
const OPENING_TIMEOUT_MS = 8000;
const REAUTH_RETRY_MS = 200;
const MOST_REAUTHS = 5;
/** For the answer to begin; a long history may then take as long as it needs. */
const ANSWER_TIMEOUT_MS = 30_000;

/** Gives a record with a fresh token. */
export type ReAuthFunc = () => Promise<EditorAuth>;

export interface ConnectionEvents {
  /** The service has accepted this record. */
  auth: [auth: EditorAuth];
  resctoken: [resourceToken: string];
  /** The handshake is through: documents and presence can be used. */
  connected: [];
  disconnected: [];
  /** This link is over. Another one may follow on the same emitter. */
  ended: [];
  open: [];
  /** A socket that was open has closed; attempts that fail while the service is away are not reported. */
  close: [event: { code: number; reason: string }];
  error: [error: NumberedError];
  maxUsersError: [];
  requestReloadError: [error: NumberedError];
  writeConflictError: [error: Error];
  /** The service takes no edits from this user any more, also not with a fresh token. */
  writeForbidden: [];
  /** The disk takes nothing: until it is confirmed, an edit exists only on this page. */
  notStored: [];
}

/** The service has answered an authentication with this status. */
export class HttpAuthError extends Error {
  constructor(readonly status: number) {
    super("http auth error");
  }
}

/**
 * The live link to the editing service for one document: authenticates over HTTP, keeps a websocket open, runs the
 * shared-document protocol over it with the token added to the handshake, and turns the service's own error frames
 * into events. Once ended it never opens again and reports nothing more.
 */
export class AuthConnection {
  readonly baseHttpURL: string;
  /** Of the last successful authentication. */
  token: string | null = null;
  resourceToken: string | null = null;
  connected = false;

  /** Goes out with the next handshake. */
  private authRecord: EditorAuth | undefined;
  /** Re-authentications since the last ordinary frame. */
  private retryCount = 0;
  private ws: ReconnectingWebSocket | undefined;
  private connection: Connection | undefined;
  private ping: ReturnType<typeof setTimeout> | undefined;
  /** Or when the socket was opened: it may be silent from the first moment. */
  private lastReceiveTime = 0;
  private lifeTest: ReturnType<typeof setTimeout> | undefined;
  private readonly stopListening: Disposer;
  private ended = false;

  constructor(
    readonly url: string,
    private reAuthFunc: ReAuthFunc | undefined,
    private readonly host: PageHost,
    readonly events: Emitter<ConnectionEvents> = new Emitter(),
    /** The service doesn't send a client its own writes back, which it knows by this name. */
    private readonly clientId = genId(),
  ) {
    this.baseHttpURL = getBaseURL(url);
    // Before anybody else, who may ask for a long document: the answer to the test would have to wait behind it.
    this.stopListening = host.onNetworkChange(() => this.testSocket());
  }

  /** @throws HttpAuthError when the service does not accept the record. */
  async auth(record: EditorAuth): Promise<{ read: string }> {
    assert(record.token, "no token");
    const response = await this.call("/auth", record.token);
    if (response.status !== 200) throw new HttpAuthError(response.status);
    this.token = record.token;
    this.authRecord = record;
    this.events.emit("auth", record);
    const reply = (await response.json()) as { read: string };
    this.resourceToken = reply.read;
    this.events.emit("resctoken", reply.read);
    return reply;
  }

  /** The history from version `from` up to, not including, `to`. */
  async getOps(from: number, to: number): Promise<OpRecord[]> {
    const response = await this.read(`/ops?from=${from}&to=${to}`);
    if (response.status !== 200) throw new Error(`failed to get ops: status ${response.status}`);
    return (await response.json()) as OpRecord[];
  }

  /** The document as it was at a version; nothing when the service doesn't have it any more. */
  async getVersion(v: number): Promise<DocData | undefined> {
    const response = await this.read(`/versions/${v}`);
    if (response.status === 404) return undefined;
    if (response.status !== 200) throw new Error(`failed to get version ${v}: status ${response.status}`);
    return JSON.parse(((await response.json()) as { data: string }).data) as DocData;
  }

  /** Authenticates, then opens the socket, which from then on reconnects by itself. */
  async init(record: EditorAuth): Promise<void> {
    await this.auth(record);
    if (this.ended) return;
    const ws = (this.ws = new ReconnectingWebSocket(this.url, [], {
      WebSocket: this.host.WebSocket,
      minReconnectionDelay: 1000,
      maxReconnectionDelay: 2500,
      connectionTimeout: OPENING_TIMEOUT_MS,
      // A frame belongs to the socket it was written for; after a reconnection the merge decides what is sent.
      maxEnqueuedMessages: 0,
    }));
    this.connection = this.runProtocol(ws);
    let wasOpen = false;
    ws.addEventListener("open", () => {
      wasOpen = true;
      this.noteSignOfLife();
      this.ping ??= setTimeout(() => this.tick(), TICK_MS);
      this.events.emit("open");
    });
    ws.addEventListener("close", ({ code, reason }) => {
      this.setConnected(false);
      if (wasOpen && !this.ended) this.events.emit("close", { code, reason });
      wasOpen = false;
    });
  }

  /** Gets a fresh token and opens the socket again with it. */
  async renewToken(): Promise<void> {
    if (!this.reAuthFunc) throw new Error("no reauth function");
    await this.auth(await this.reAuthFunc());
    this.ws?.reconnect();
  }

  /** A new view of the service's document, good until the next disconnection. */
  get(collection: string, id: string): OnlineDoc {
    assert(this.connection, "no connection");
    return new OnlineDoc(this.connection, collection, id);
  }

  getPresence(channel: string): Presence<unknown> {
    assert(this.connection, "no connection");
    return this.connection.getPresence(channel);
  }

  end(logout: boolean): void {
    if (this.ended) return;
    this.ended = true;
    this.reAuthFunc = undefined;
    this.setConnected(false);
    clearTimeout(this.ping);
    clearTimeout(this.lifeTest);
    this.stopListening();
    this.ws?.close();
    this.ws = this.connection = undefined;
    if (logout) this.logout();
    this.events.emit("ended");
  }

  private logout(): void {
    if (!this.token) return;
    this.call("/logout").catch((error: unknown) => console.warn(`AuthConnection - logout - ${toErrorMessage(error)}`));
  }

  private async read(path: string): Promise<Response> {
    assert(this.token, "not authenticated");
    const response = await this.call(path, this.token);
    if (response.status === 403) void this.handleAuthError();
    return response;
  }

  private async call(path: string, token?: string): Promise<Response> {
    const headers = { ...baseUrlHeader(this.baseHttpURL), ...(token && { [TOKEN_HEADER_KEY]: token }) };
    const abort = new AbortController();
    const timer = setTimeout(() => abort.abort(), ANSWER_TIMEOUT_MS);
    try {
      return await this.host.fetch(this.baseHttpURL + path, { headers, credentials: "include", signal: abort.signal });
    } finally {
      clearTimeout(timer);
    }
  }

  private runProtocol(ws: ReconnectingWebSocket): Connection {
    const connection = new Connection(ws as ConstructorParameters<typeof Connection>[0]);
    connection.id = this.clientId;
    connection.on("send", (frame: { a?: string; auth?: EditorAuth; takesFixups?: true }) => {
      if (frame.a === "hs") Object.assign(frame, { auth: this.authRecord, takesFixups: true, mergeRules: MERGE_RULES });
    });
    connection.on("receive", (request: { data: { a?: string; err?: unknown } | null }) => {
      this.noteSignOfLife();
      if (this.ended) request.data = null;
      const frame = request.data;
      if (!frame) return;
      if ("err" in frame || frame.a === "pong") {
        request.data = null;
        if ("err" in frame) this.handleErrorFrame(frame);
      } else if (frame.a && frame.a !== "init") {
        this.retryCount = 0;
      }
    });
    connection.on("connected", () => this.setConnected(true));
    connection.on("error", (error) => console.error(`AuthConnection - ${error.message}`));
    return connection;
  }

  private setConnected(connected: boolean): void {
    if (this.connected === connected) return;
    this.connected = connected;
    this.events.emit(connected ? "connected" : "disconnected");
  }

  private noteSignOfLife(): void {
    this.lastReceiveTime = this.host.now();
    clearTimeout(this.lifeTest);
  }

  /** The socket may have been lost with the network that it was opened in, and nothing would tell. */
  private testSocket(): void {
    const { ws } = this;
    clearTimeout(this.lifeTest);
    if (!ws || ws.readyState !== ws.OPEN || !this.host.isOnline(this.url)) return;
    this.sendPing();
    this.lifeTest = setTimeout(() => ws.reconnect(), SIGN_OF_LIFE_MS + ws.bufferedAmount / SLOWEST_BYTES_PER_MS);
  }

  private sendPing(): void {
    this.ws?.send(JSON.stringify({ a: "ping", id: this.connection?.id, ts: this.host.now() }));
  }

  /** A socket whose peer has vanished looks open for a long time; only silence gives it away. */
  private tick(): void {
    const { ws, connection } = this;
    const now = this.host.now();
    // Else a clock that was put back would hide any silence until it is as late again.
    this.lastReceiveTime = Math.min(this.lastReceiveTime, now);
    const silentMs = now - this.lastReceiveTime;
    // Until a ping is due there is nothing to do, and a page has a link for each of its tabs.
    this.ping = setTimeout(() => this.tick(), clamp(PING_AFTER_MS - silentMs, TICK_MS, PING_AFTER_MS));
    if (!ws || !connection || ws.readyState !== ws.OPEN) return;
    if (silentMs > PING_AFTER_MS) this.sendPing();
    if (silentMs > RECONNECT_AFTER_MS) ws.reconnect();
  }

  private handleErrorFrame(frame: { err?: unknown }): void {
    if (frame.err === AuthError.err) {
      console.warn("auth error");
      void this.handleAuthError();
    } else if (frame.err === MaxUserError.err) {
      console.warn(MaxUserError.msg);
      this.endWith(() => this.events.emit("maxUsersError"));
    } else if (frame.err === RequestReloadError.err) {
      console.warn(RequestReloadError.msg);
      this.endWith(() => this.events.emit("requestReloadError", toNumberedError(RequestReloadError)));
    } else {
      console.error(`unknown message received: ${JSON.stringify(frame)}`);
      this.events.emit("error", toNumberedError(AuthError));
    }
  }

  /** Gets a fresh token for the next handshake. It does not reopen the socket: the service has closed it. */
  private async handleAuthError(): Promise<void> {
    if (this.ended) return;
    if (!this.reAuthFunc || this.retryCount >= MOST_REAUTHS) {
      console.error("auth error, cannot retry anymore");
      this.endWith(() => this.events.emit("error", toNumberedError(AuthError)));
      return;
    }
    console.debug(`retrying re-auth attempt no. ${++this.retryCount}`);
    try {
      await this.auth(await this.reAuthFunc());
    } catch (error) {
      console.warn(`AuthConnection - re-auth - ${toErrorMessage(error)}`);
      setTimeout(() => void this.handleAuthError(), REAUTH_RETRY_MS);
    }
  }

  private endWith(tellListeners: () => void): void {
    try {
      tellListeners();
    } catch (error) {
      console.error(`AuthConnection - a listener failed: ${toErrorMessage(error)}`);
    }
    this.end(false);
  }
}

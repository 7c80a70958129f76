import { Emitter, type Disposer } from "../../../base/index.ts";
import { assert, createEmptyDoc, toBase64URL, type DocData } from "../../../commons/index.ts";
import type { EditorAuth } from "../interface/EditorAuth.ts";
import type { ConnectionEvents, ReAuthFunc } from "./AuthConnection.ts";
import type { DocContainer } from "./DocContainer.ts";
import { LocalDocContainer } from "./LocalDocContainer.ts";
import { OfflineConnection } from "./OfflineConnection.ts";
import { browserHost, type PageHost } from "./PageHost.ts";
import type { PresenceListener } from "./presenceMessages.ts";
import { RemoteDocContainer } from "./RemoteDocContainer.ts";
import type { OpRecord, VersionRecord } from "./service/records.ts";
import {
  baseUrlHeader,
  request,
  type RequestAuth,
  type RequestConfig,
  type RequestOptions,
  type ServiceResponse,
} from "./service/request.ts";
import { getFileUrlByHash, uploadResource, type UploadOptions, type UploadProgress } from "./service/uploads.ts";

/** What an address points to; any `type` but "video", "audio" and "image" is a web page. */
export interface RecognizedLink {
  url: string;
  type?: string;
}

const ALREADY_OPEN = "This websocket has opened a doc.";

/**
 * The collaboration side of one editor: it opens one document in its life, shared or local, and makes the HTTP calls
 * for it. Nothing goes on the network until a shared document is opened or a call is made.
 */
export class OtClient {
  docContainer: DocContainer | null = null;
  private readonly url: string;
  /** Made on first use, so that an editor of a local document needs no server address. */
  private link: OfflineConnection | undefined;
  private isClosed = false;
  private isOffline = false;
  private readonly modeEvents = new Emitter<{ change: [] }>();

  /** `serverUrl` is the editing service's websocket address; without one it is the page's own host. */
  constructor(
    readonly auth: EditorAuth,
    serverUrl?: string,
    private reAuthFunc?: ReAuthFunc,
    private readonly offlineOwner?: string,
  ) {
    const server = serverUrl || `${location.protocol === "http:" ? "ws:" : "wss:"}//${location.host}`;
    this.url = `${server}/${auth.appId}/${auth.docId}`;
  }

  get connection(): OfflineConnection {
    return (this.link ??= new OfflineConnection(this.url, this.reAuthFunc, this.createHost(), this.offlineOwner));
  }

  private createHost(): PageHost {
    return {
      ...browserHost,
      isOnline: (url) => !this.isOffline && browserHost.isOnline(url),
      onNetworkChange: (listener) => {
        const disposers = [this.modeEvents.on("change", listener), browserHost.onNetworkChange(listener)];
        return () => disposers.forEach((dispose) => dispose());
      },
    };
  }

  /** In offline mode the document behaves as it does without a network. */
  setOffline(isOffline: boolean): void {
    if (this.isOffline === isOffline) return;
    this.isOffline = isOffline;
    this.modeEvents.emit("change");
  }

  /** @throws An error with the code "DocNotExists" when there is no such document and none is to be created. */
  async getDocContainer(
    onMessage: PresenceListener,
    createIfMissing = false,
    initData?: DocData,
  ): Promise<DocContainer> {
    assert(!this.docContainer, ALREADY_OPEN);
    this.connection.init(this.auth);
    const doc = this.connection.get(this.auth.appId, this.auth.docId);
    await doc.fetch();
    assert(!this.isClosed, "the client was closed while it opened the document");
    const container = (this.docContainer = new RemoteDocContainer(doc, onMessage));
    if (!doc.data) {
      if (!createIfMissing) throw Object.assign(new Error("doc not exists"), { code: "DocNotExists" });
      await container.createDoc(initData ?? createEmptyDoc());
    }
    await container.initPresence();
    return container;
  }

  createLocalDocContainer(data: DocData): DocContainer {
    assert(!this.docContainer, ALREADY_OPEN);
    return (this.docContainer = new LocalDocContainer(data));
  }

  hasDocContainer(): boolean {
    return this.docContainer !== null;
  }

  async recreateDoc(data: DocData): Promise<void> {
    assert(this.docContainer, "no docContainer yet");
    // Not one after the other: they are stored together or not at all.
    await Promise.all([this.docContainer.delDoc(), this.docContainer.createDoc(data)]);
  }

  /** Resolves when the link is up or the time has run out. */
  waitForConnected(timeoutMs?: number): Promise<void> {
    return this.connection.waitForConnected(timeoutMs);
  }

  /** Gets the resource token without opening a socket. */
  async authOnly(): Promise<void> {
    await this.connection.auth(this.auth);
  }

  getResourceToken(): string | null {
    return this.link?.resourceToken ?? null;
  }

  /** The document's HTTP address. */
  apiServer(): string {
    if (!/^wss?:\/\//.test(this.url)) throw new Error(`invalid server url: ${this.url}`);
    return this.url.replace(/^ws/, "http");
  }

  editorServer(): string {
    return this.apiServer().slice(0, -`/${this.auth.appId}/${this.auth.docId}`.length);
  }

  /** The listener ends with the client. */
  on<Name extends keyof ConnectionEvents>(name: Name, listener: (...args: ConnectionEvents[Name]) => void): Disposer {
    return this.connection.events.on(name, (...args) => {
      if (!this.isClosed) listener(...args);
    });
  }

  request<Body = unknown>(target: string | RequestConfig, options?: RequestOptions): Promise<ServiceResponse<Body>> {
    const config = typeof target === "string" ? { ...options, url: target } : target;
    return request<Body>(
      { ...config, headers: { ...config.headers, ...baseUrlHeader(this.apiServer()) } },
      this.requestAuth(),
    );
  }

  /** A failure is also reported to `onProgress`, with -1. */
  async uploadResource(file: File, onProgress: UploadProgress, options?: UploadOptions): Promise<string> {
    try {
      return await uploadResource(this.apiServer(), this.requestAuth(), file, onProgress, options);
    } catch (error) {
      onProgress(error as Error, -1);
      throw error;
    }
  }

  /** One answer per distinct name, "" for a file that the service does not hold. Names may be joined with "|". */
  getFileUrlsByHashes(names: readonly string[]): Promise<string[]> {
    const api = this.apiServer();
    const distinct = [...new Set(names.flatMap((name) => name.split("|")))];
    return Promise.all(
      distinct.map((name) => getFileUrlByHash(`${api}/resources`, this.requestAuth(), name, "", 0, baseUrlHeader(api))),
    );
  }

  /** Newest first. */
  async getVersions(): Promise<VersionRecord[]> {
    const { versions, latest } = await this.call<{ versions: VersionRecord[]; latest?: number }>("/versions");
    const hasNewerEdits = latest && !versions.some(({ version }) => version === latest);
    return hasNewerEdits ? [{ version: -1, tag: "", published: false }, ...versions] : versions;
  }

  async getVersion(version: number | "latest"): Promise<DocData> {
    return JSON.parse((await this.call<{ data: string }>(`/versions/${version}`)).data) as DocData;
  }

  getLatestVersion(): Promise<DocData> {
    return this.getVersion("latest");
  }

  /** Replaying `ops` on `doc` leads to the version. */
  async getVersionOps(version: number, from?: number): Promise<{ doc: DocData; ops: OpRecord[] }> {
    const path = `/versions/before/${version}?withOp=true${from ? `&from=${from}` : ""}`;
    const { ops, data } = await this.call<{ ops: OpRecord[]; data: string }>(path);
    const lastCreation = ops.findLastIndex((record) => record.create);
    const doc = ops[lastCreation]?.create?.data ?? (JSON.parse(data) as DocData);
    return { doc: { ...doc, blocks: doc.blocks ?? [] }, ops: ops.slice(lastCreation + 1) };
  }

  async revertVersion(version: number): Promise<void> {
    await this.call(`/versions/revert/${version}`, { method: "POST", body: {} });
  }

  createVersion(tag: string, publish: boolean): Promise<VersionRecord> {
    return this.call("/versions", { method: "POST", body: { publish, tag } });
  }

  recognizeLink(link: string): Promise<RecognizedLink> {
    return this.call(`/resources/external/${toBase64URL(link)}`);
  }

  /** Returns at once; the last edits are still stored and sent afterwards. */
  close(logout: boolean): void {
    this.isClosed = true;
    this.docContainer?.destroy();
    this.docContainer = null;
    this.reAuthFunc = undefined;
    void this.link?.end(logout);
  }

  private async call<Body>(path: string, options?: RequestOptions): Promise<Body> {
    return (await this.request<Body>(this.apiServer() + path, options)).body;
  }

  private requestAuth(): RequestAuth {
    const { connection, reAuthFunc } = this;
    const authenticateAgain = async (getRecord: ReAuthFunc) => {
      const record = await getRecord();
      await connection.auth(record);
      return record;
    };
    // A note opened without a network has no token. Its files go to the sync worker; the service would ask for one.
    return { token: connection.token || "none", reAuthFunc: reAuthFunc && (() => authenticateAgain(reAuthFunc)) };
  }
}

import { LARGE_BODY_MARK, Locker, mediaTypeOf } from "../../base/index.ts";
import type { WorkerSession } from "../WorkerSession.ts";
import { EditorTokens } from "./EditorTokens.ts";
import { outlastSilences } from "./outlastSilences.ts";
import { nameOfPath, type ResourceRef } from "./resourceDb.ts";

const TOKEN_HEADER = "x-brindle-token";
/** A call that hangs would hold its row of the queue for as long as the worker lives. */
const TIMEOUT_MS = 30_000;
const SLOWEST_BYTES_PER_MS = 10;
const LARGE_BYTES = 8 * 1024 * 1024;
/** Where one upload takes more of its time, several at once would all run out of it, and begin anew for ever. */
const SLOW_PART = 0.1;
const ONLINE = "?online=1";

/** The worker's calls to the editing service about files. Each rejects when there is no token or no network. */
export class ResourceService {
  /** Whether the last upload took that much. */
  private isSlow = false;
  private readonly turns = new Locker();

  constructor(private readonly session: WorkerSession) {}

  /** Where the knowledge base's files are now. Nothing when the user doesn't have it. */
  async findServer(appId: string): Promise<string | undefined> {
    const kb = await (await this.session.findUser())?.get("kb.service").getKb(appId);
    return kb && URL.canParse(kb.kbServer) ? new URL(kb.kbServer).origin : undefined;
  }

  /** A note can name any address, and a token goes only to the server of its knowledge base. */
  async isOwn({ baseURL, appId }: Pick<ResourceRef, "baseURL" | "appId">): Promise<boolean> {
    return (await this.findServer(appId)) === baseURL;
  }

  /** Whether the server was put back to an older state, and would take the file from this user. */
  async mayLack({ appId, docId }: ResourceRef): Promise<boolean> {
    const user = await this.session.ensureUser();
    const { mayLackFiles } = await user.get("kb.version.service").getLocalKbVersion(appId);
    return mayLackFiles === true && (await user.get(EditorTokens).getToken(appId, docId)).permission === "w";
  }

  /** Whether the note has the file. A server that holds it for another note gives it to this one. */
  query(ref: ResourceRef): Promise<Response> {
    const headers = { "Content-Type": "application/json" };
    // It goes before every upload, and so announces the large ones.
    const path = `/${encodeURIComponent(ref.hash)}${ONLINE}${LARGE_BODY_MARK}`;
    return this.post(ref, path, JSON.stringify({ name: "" }), TIMEOUT_MS, headers);
  }

  upload(ref: ResourceRef, bytes: Blob): Promise<Response> {
    const form = new FormData();
    form.append("file-size", String(bytes.size));
    form.append("file-hash", nameOfPath(ref.hash));
    // The service takes the extension from this name, and the note holds the name already.
    form.append("file", bytes, ref.hash);
    const timeoutMs = TIMEOUT_MS + bytes.size / SLOWEST_BYTES_PER_MS;
    const send = (mark = "") => this.post(ref, ONLINE + mark, form, timeoutMs);
    // Only without the mark can a proxy's "too large" be told from a failure of the network.
    if (bytes.size > LARGE_BYTES) return send(LARGE_BODY_MARK).catch(() => send());
    const sendTimed = () => {
      const start = Date.now();
      return send().finally(() => (this.isSlow = Date.now() - start > SLOW_PART * timeoutMs));
    };
    return this.isSlow ? this.turns.run(sendTimed) : sendTimed();
  }

  async read(ref: ResourceRef, range?: string): Promise<Response> {
    const ask = ({ signal }: AbortController, part?: string) => {
      const init: RequestInit = { cache: "no-store", headers: part ? { Range: part } : {}, signal };
      return this.call(ref, (token) => [`/${encodeURIComponent(ref.hash)}?${new URLSearchParams({ token })}`, init]);
    };
    const connection = new AbortController();
    const response = await ask(connection, range);
    // The login page of a hotel's network, say. Kept as the picture, it would hide that for good.
    const isPage = response.headers.get("Content-Type")?.startsWith("text/html");
    if (response.ok && isPage && mediaTypeOf(ref.hash) !== "text/html") throw new Error("a web page came in its place");
    // A player pauses as it likes.
    if (range || !response.body) return response;
    const askForRest = (start: number, next: AbortController) => ask(next, `bytes=${start}-`);
    return new Response(outlastSilences(response.body, connection, askForRest), response);
  }

  private post(ref: ResourceRef, path: string, body: BodyInit, timeoutMs: number, headers = {}): Promise<Response> {
    return this.call(ref, (token) => [
      path,
      {
        method: "POST",
        body,
        headers: { ...headers, [TOKEN_HEADER]: token },
        signal: AbortSignal.timeout(Math.ceil(timeoutMs)),
      },
    ]);
  }

  /** A token that has run out is replaced once. */
  private async call(ref: ResourceRef, build: (token: string) => [path: string, init: RequestInit]): Promise<Response> {
    const tokens = (await this.session.ensureUser()).get(EditorTokens);
    const send = async (useCache: boolean) => {
      const [path, init] = build((await tokens.getToken(ref.appId, ref.docId, useCache)).token);
      return this.session.context.platform.fetch(
        `${ref.baseURL}/editor/${ref.appId}/${ref.docId}/resources${path}`,
        init,
      );
    };
    const response = await send(true);
    return response.status === 403 ? send(false) : response;
  }
}

import { version as clientVersion } from "../../package.json";
import { BaseInjectClass } from "./BaseInjectClass.ts";
import { getClientType } from "./getClientType.ts";
import { Code, Extern, OrvSdkError, ServerCode, ServerExtern } from "./OrvSdkError.ts";
import { fillPath, isRawBody, type RequestConfig } from "./RequestConfig.ts";
import { TokenRenewal } from "./TokenRenewal.ts";
import { transport, type HttpAnswer } from "./transport.ts";

const TOKEN_HEADER = "x-orv-token";
const TOP_LEVEL_FIELDS = [
  "info",
  "html",
  "noteData",
  "resources",
  "lineage",
  "version",
  "key",
  "url",
  "shareUrl",
  "shareId",
];
/** Of a proxy that can't reach the server, and of a network that wants a login first. */
const UNREACHED = new Set([502, 503, 504, 511]);
/** That something is too large, or comes too often, a proxy says in the server's place. */
const PROXY_REFUSALS = new Set<number>([Code.LimitError, ServerCode.TooOften]);
/** A refused note is sent again at every sync, and its page may have megabytes. */
const MAX_LOGGED_BODY_LENGTH = 2000;

interface Envelope extends Record<string, unknown> {
  returnCode: number;
  returnMessage?: string;
  externCode?: string;
}

/**
 * The one way to a server. It completes the request, unwraps the answer, and repairs two things unnoticed:
 * an expired token, and a knowledge base that has moved to another server.
 */
export class HttpClient extends BaseInjectClass {
  private readonly logger = this.container.get("common.logger");

  /**
   * @returns The answer's `result`, or its top-level fields when it has none. Nothing checks that it is a `Result`.
   * @throws OrvSdkError for every failure.
   */
  async request<Result = unknown>(config: RequestConfig): Promise<Result> {
    return (await this.exchange(config)) as Result;
  }

  private async exchange(config: RequestConfig): Promise<unknown> {
    const start = Date.now();
    const token = this.containerType === "account" || config.anonymous ? undefined : this.account.token;
    const answer = await transport(
      this.context.platform,
      this.address(config),
      requestInit(config, token),
      config.timeout,
    );
    const { status, statusText, headers } = answer;
    // No server of ours answers with a web page: it is the login page of a hotel, say, and nothing has arrived.
    const isPage = !PROXY_REFUSALS.has(status) && headers.get("content-type")?.startsWith("text/html");
    if (isPage || UNREACHED.has(status))
      throw OrvSdkError.error(Code.Network, `the answer isn't the server's: status ${status}`);
    const content = await readContent(answer, config);
    this.logger.debug("request", {
      class: "Http",
      method: config.method,
      url: loggedPath(config),
      time: Date.now() - start,
      status,
      code: isEnvelope(content) ? content.returnCode : undefined,
      length: headers.get("content-length"),
      type: headers.get("content-type"),
    });

    if (status !== Code.Ok) {
      const expired = status === Code.NotFound && Number(headers.get("x-orv-code")) === ServerCode.TokenExpired;
      if (expired && !config.ignoreRenewToken) return this.repeatWithNewToken(config, token);
      // Over HTTP/2 a status has no text.
      throw OrvSdkError.error(status, statusText || `status ${status}`, Extern.Network, true);
    }
    if (!isEnvelope(content)) {
      // Each of our answers to a change has one: somebody on the way has answered, and the change has not arrived.
      if (config.method !== "GET") throw OrvSdkError.error(Code.Network, "the answer isn't the server's: no envelope");
      return content;
    }
    return config.returnData ? content : this.unwrap(content, config, token);
  }

  private async unwrap(envelope: Envelope, config: RequestConfig, token: string | undefined): Promise<unknown> {
    const { returnCode, returnMessage = "", externCode = "", result } = envelope;
    if (externCode === ServerExtern.DeviceNoVerified) {
      throw OrvSdkError.error(returnCode, returnMessage, externCode, true, result);
    }
    if (externCode === ServerExtern.CaptchaInvalid)
      throw OrvSdkError.error(returnCode, returnMessage, externCode, true);
    if (returnCode === Code.Ok) {
      return "result" in envelope ? result : Object.fromEntries(TOP_LEVEL_FIELDS.map((name) => [name, envelope[name]]));
    }
    if (
      returnCode === ServerCode.InvalidParams &&
      externCode === ServerExtern.ServerNotMatch &&
      !config.reGetKbServer
    ) {
      return this.exchange({ ...config, baseURL: await this.findKbServer(config), reGetKbServer: true });
    }
    if (returnCode === ServerCode.TokenExpired && !config.ignoreRenewToken)
      return this.repeatWithNewToken(config, token);

    const outcome = `code: ${returnCode}, msg: ${returnMessage}, extern: ${externCode}`;
    this.logger.error(`server error, request: ${summary(config)}, result: (${outcome})`);
    throw OrvSdkError.error(returnCode, returnMessage, externCode, true);
  }

  private address(config: RequestConfig): string {
    const base = config.baseURL ?? this.defaultServer(config);
    OrvSdkError.checkParam(base, `empty base url for endpoint: ${config.url}`);
    const path = fillPath(config).replace(/^\//, "");
    const clientType = getClientType();
    const query = new URLSearchParams({ clientType, plat: clientType, clientVersion });
    return `${base.replace(/\/+$/, "")}/${path}${path.includes("?") ? "&" : "?"}${query.toString()}`;
  }

  private defaultServer({ url, urlParams, useDefaultKbServer }: RequestConfig): string | undefined {
    if (this.containerType === "account") return undefined;
    if (!url.startsWith("/ks")) return this.account.serverUrl;
    OrvSdkError.checkParam(urlParams, "ks request no url params");
    return useDefaultKbServer ? this.account.kbServer : this.kb.kbServer;
  }

  /** The user's own container also asks knowledge servers, for cursors and favorites; its calls name the guid. */
  private async findKbServer({ urlParams }: RequestConfig): Promise<string> {
    const kbGuid = this.container.owner.kbGuid ?? urlParams?.["kbGuid"];
    OrvSdkError.assert(typeof kbGuid === "string", "get kb server");
    const kb = await this.userContainer.get("kb.service").getKb(kbGuid, true);
    OrvSdkError.assert(kb, "get kb server");
    return kb.kbServer;
  }

  private async repeatWithNewToken(config: RequestConfig, sentToken: string | undefined): Promise<unknown> {
    const inPath = config.urlParams?.["token"];
    const token = await this.container.get(TokenRenewal).renew(String(inPath ?? sentToken ?? "") || "empty-token");
    const repeat = { ...config, ignoreRenewToken: true };
    if (inPath !== undefined) repeat.urlParams = { ...config.urlParams, token };
    return this.exchange(repeat);
  }
}

function requestInit(
  { method, data, headers, withCredentials }: RequestConfig,
  token: string | undefined,
): RequestInit {
  const json = data !== undefined && !isRawBody(data);
  return {
    method,
    headers: {
      ...(json && { "content-type": "application/json" }),
      ...headers,
      ...(token !== undefined && { [TOKEN_HEADER]: token }),
    },
    body: json ? JSON.stringify(data) : (data ?? null),
    credentials: withCredentials ? "include" : "same-origin",
  };
}

async function readContent({ headers, body }: HttpAnswer, { responseType }: RequestConfig): Promise<unknown> {
  if (responseType !== "arraybuffer" && responseType !== "blob") return parseJson(await body.text());
  // A refusal comes as JSON with status 200 even where bytes were asked for. It must not be stored as the file.
  if (headers.get("content-type")?.includes("json")) {
    const content = parseJson(await body.text());
    if (isEnvelope(content) && content.returnCode !== Code.Ok) return content;
  }
  return responseType === "blob" ? body.slice(0, body.size, headers.get("content-type") ?? "") : body.arrayBuffer();
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}

function isEnvelope(content: unknown): content is Envelope {
  return typeof content === "object" && content !== null && "returnCode" in content && Boolean(content.returnCode);
}

function loggedPath(config: RequestConfig): string {
  return config.noLog ? config.url : fillPath(config);
}

function summary(config: RequestConfig): string {
  const { method, noLog, urlParams, data } = config;
  const params = noLog ? "" : JSON.stringify(urlParams ?? {});
  const body = noLog || data === undefined ? "" : isRawBody(data) ? "file" : JSON.stringify(data);
  return `method: ${method}, url: ${loggedPath(config)}, params: ${params}, body: ${body.slice(0, MAX_LOGGED_BODY_LENGTH)}`;
}

import type { IncomingMessage, ServerResponse } from "node:http";
import type { Duplex } from "node:stream";
import type { Log } from "../Log.ts";
import { allowDesktopPages } from "./allowDesktopPages.ts";
import { ApiError, CODE } from "./ApiError.ts";
import { Call } from "./Call.ts";
import { isForeignSite } from "./isForeignSite.ts";
import { Reply } from "./Reply.ts";
import { explainFault } from "../store/explainFault.ts";

/** Gives a `Reply`, or any other value, which becomes the `result` of the envelope. */
export type Handler = (call: Call) => unknown;
type UpgradeHandler = (call: Call, socket: Duplex, head: Buffer) => void;
/** Stands around the handling of every request. */
type Interceptor = (call: Call, handle: () => Promise<Reply>) => Promise<Reply>;

/** A body that is on its way may take any time, but not be silent for longer. */
const BODY_SILENCE_MS = 120_000;

interface Route<H> {
  method: string;
  pattern: string;
  segments: string[];
  handler: H;
}

/** Finds the handler of a request and turns its outcome into an answer. The first route that matches wins. */
export class Router {
  private readonly routes: Route<Handler>[] = [];
  private readonly upgrades: Route<UpgradeHandler>[] = [];
  private fallback: Handler = () => Reply.status(404);
  private interceptor: Interceptor = (_call, handle) => handle();

  /**
   * @param stored Resolves when what a handler has changed can't be lost any more.
   * @param checkSession Throws when the caller isn't signed in.
   * @param servesOnlyHere Answer only under the names of this machine.
   */
  constructor(
    private readonly log: Log,
    private readonly stored: () => Promise<void>,
    private readonly checkSession: (call: Call) => unknown,
    private readonly servesOnlyHere = false,
  ) {}

  get(pattern: string, handler: Handler): void {
    this.routes.push(route("GET", pattern, handler));
  }

  post(pattern: string, handler: Handler): void {
    this.routes.push(route("POST", pattern, handler));
  }

  put(pattern: string, handler: Handler): void {
    this.routes.push(route("PUT", pattern, handler));
  }

  delete(pattern: string, handler: Handler): void {
    this.routes.push(route("DELETE", pattern, handler));
  }

  /** A GET for raw bytes. Its caller reads no envelope, so a refusal is HTTP 404 with the code in "x-orv-code". */
  download(pattern: string, handler: (call: Call) => Reply): void {
    this.get(pattern, (call) => {
      try {
        return handler(call);
      } catch (error) {
        if (!(error instanceof ApiError)) throw error;
        return Reply.failure(error, 404).header("x-orv-code", String(error.code));
      }
    });
  }

  upgrade(pattern: string, handler: UpgradeHandler): void {
    this.upgrades.push(route("GET", pattern, handler));
  }

  /** Takes the requests that no route matches. */
  otherwise(handler: Handler): void {
    this.fallback = handler;
  }

  intercept(interceptor: Interceptor): void {
    this.interceptor = interceptor;
  }

  /** Never rejects. */
  async handle(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const call = new Call(request, this.checkSession);
    allowDesktopPages(response);
    response.setTimeout(BODY_SILENCE_MS, () => {
      if (!request.complete) request.destroy();
    });
    try {
      const reply = await this.interceptor(call, () => this.answer(call));
      // Who only reads need not wait for what others have written.
      if (call.method !== "GET" && call.method !== "HEAD") await this.stored();
      await reply.send(request, response);
    } catch (error) {
      if (response.destroyed) return; // The client has gone; it will ask again.
      // Not the address itself: it may hold a token.
      this.log.error(`${call.method} ${call.route} failed with 500`, error);
      if (response.headersSent) response.destroy();
      else await failed(error).send(request, response);
    }
  }

  handleUpgrade(request: IncomingMessage, socket: Duplex, head: Buffer): void {
    socket.on("error", () => socket.destroy());
    const call = new Call(request, this.checkSession);
    try {
      if (isForeignSite(call, this.servesOnlyHere)) throw ApiError.noRight("connect from another site");
      const handler = findHandler(this.upgrades, call);
      if (handler) handler(call, socket, head);
      else socket.end("HTTP/1.1 404 Not Found\r\nConnection: close\r\n\r\n");
    } catch (error) {
      if (!(error instanceof ApiError)) this.log.error(`the socket ${call.route} failed`, error);
      socket.destroy();
    }
  }

  private async answer(call: Call): Promise<Reply> {
    if (isForeignSite(call, this.servesOnlyHere)) {
      this.log.info(
        `refused a ${call.method} request with 403: it comes from another site, or the proxy hides our name`,
      );
      return Reply.status(403);
    }
    if (call.method === "OPTIONS") return Reply.status(200).header("allow", "GET, HEAD, POST, PUT, DELETE, OPTIONS");
    try {
      const outcome = await (findHandler(this.routes, call) ?? this.fallback)(call);
      return outcome instanceof Reply ? outcome : Reply.envelope({ result: outcome ?? null });
    } catch (error) {
      if (error instanceof ApiError) return Reply.failure(error);
      throw error;
    }
  }
}

/** In a family or a small team, whoever reads this often knows who can help. */
function failed(error: unknown): Reply {
  const fault = explainFault(error);
  const message = fault ? `The server can't do this now: ${fault}.` : "Internal error";
  return Reply.failure(new ApiError(CODE.internal, message), 500);
}

function route<H>(method: string, pattern: string, handler: H): Route<H> {
  return { method, pattern, segments: pattern.split("/"), handler };
}

/** Also gives `call` the route's pattern and the values of its placeholders. */
function findHandler<H>(routes: Route<H>[], call: Call): H | undefined {
  const method = call.method === "HEAD" ? "GET" : call.method;
  const given = call.path.split("/");
  const found = routes.find(
    (candidate) =>
      candidate.method === method &&
      candidate.segments.length === given.length &&
      candidate.segments.every((segment, i) => (segment.startsWith(":") ? given[i] !== "" : segment === given[i])),
  );
  const params = new Map<string, string>();
  found?.segments.forEach((segment, i) => {
    if (segment.startsWith(":")) params.set(segment.slice(1), decodePath(given[i] ?? ""));
  });
  call.params = params;
  call.route = found?.pattern ?? "";
  return found?.handler;
}

export function decodePath(path: string): string {
  try {
    return decodeURIComponent(path);
  } catch {
    throw ApiError.invalid("The address is damaged");
  }
}

import { once } from "node:events";
import { createServer, type IncomingMessage, request as httpRequest, type ServerResponse } from "node:http";
import { type AddressInfo, connect, type Socket } from "node:net";
import { type Duplex, pipeline } from "node:stream";
import { connect as connectSecurely } from "node:tls";
import type { LaunchOptions } from "../Shell.ts";
import { isFromThisUser } from "./isFromThisUser.ts";
import { chooseProxy, type ProxyAddress } from "./proxyRules.ts";
import { openSocksTunnel } from "./openSocksTunnel.ts";

/** Either end of a piped connection may break; the pipeline then closes the other, which tells its owner. */
const ignoreBreak = () => {};

async function dial({ host, port, protocol }: ProxyAddress): Promise<Socket> {
  const isSecure = protocol === "https";
  const socket = isSecure ? connectSecurely({ host, port }) : connect({ host, port, noDelay: true });
  await once(socket, isSecure ? "secureConnect" : "connect");
  return socket.on("error", ignoreBreak);
}

/**
 * Chromium takes its proxy only at the start. So it is always given this relay on loopback, which sends each
 * connection on by the rules of the moment. Chromium itself keeps loopback hosts, and so our pages, away from it.
 */
export class ProxyRelay {
  private rules = "";
  private getCredentials: LaunchOptions["proxyCredentials"] = () => undefined;
  private readonly sockets = new Set<Socket>();
  private readonly server = createServer({ requestTimeout: 0 });

  /** Gives the relay's port. */
  async listen(getCredentials: LaunchOptions["proxyCredentials"]): Promise<number> {
    this.getCredentials = getCredentials;
    this.server.on("connection", (socket) => {
      // It adds the person's login, which is nobody else's.
      if (!isFromThisUser(socket)) return socket.destroy();
      this.sockets.add(socket);
      socket.on("error", ignoreBreak).on("close", () => this.sockets.delete(socket));
    });
    // A broken connection, unlike an error page, looks to a page like the network failure that it is.
    this.server.on(
      "request",
      (request, response) => void this.forward(request, response).catch(() => response.destroy()),
    );
    this.server.on(
      "connect",
      (request, client) => void this.tunnel(request.url ?? "", client).catch(() => client.destroy()),
    );
    await once(this.server.listen(0, "127.0.0.1").unref(), "listening");
    return (this.server.address() as AddressInfo).port;
  }

  /** Open connections end when the rules change, so that none goes on by the old way. */
  setRules(rules: string): void {
    if (rules === this.rules) return;
    this.rules = rules;
    for (const socket of this.sockets) socket.destroy();
  }

  /** A connection to the target itself, or to the HTTP proxy that is to be asked for it. */
  private async open(target: URL, proxy: ProxyAddress | undefined): Promise<Socket> {
    const host = target.hostname.replace(/^\[|\]$/g, "");
    const port = Number(target.port || 80);
    const socket = await dial(proxy ?? { protocol: "http", host, port });
    if (proxy?.protocol === "socks5") await openSocksTunnel(socket, host, port);
    return socket;
  }

  private loginHeader(): Record<string, string> {
    const login = this.getCredentials();
    if (!login) return {};
    return { "proxy-authorization": `Basic ${Buffer.from(`${login.user}:${login.password}`).toString("base64")}` };
  }

  private async forward(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const target = new URL(request.url ?? "");
    const proxy = chooseProxy(this.rules, "http");
    const asksProxy = proxy !== undefined && proxy.protocol !== "socks5";
    const socket = await this.open(target, proxy);
    response.on("close", () => socket.destroy());
    const { "proxy-connection": _, ...headers } = request.headers;
    const outgoing = httpRequest({
      createConnection: () => socket,
      method: request.method,
      path: asksProxy ? target.href : target.pathname + target.search,
      headers: { ...headers, ...(asksProxy && this.loginHeader()) },
    });
    request.pipe(outgoing.on("error", () => response.destroy()));
    const [answer] = (await once(outgoing, "response")) as [IncomingMessage];
    pipeline(answer, response.writeHead(answer.statusCode ?? 502, answer.rawHeaders), ignoreBreak);
  }

  private async tunnel(hostAndPort: string, client: Duplex): Promise<void> {
    const proxy = chooseProxy(this.rules, "https");
    const socket = await this.open(new URL(`http://${hostAndPort}`), proxy);
    if (proxy && proxy.protocol !== "socks5") {
      const headers = Object.entries({ host: hostAndPort, ...this.loginHeader() }).map((pair) => pair.join(": "));
      socket.write([`CONNECT ${hostAndPort} HTTP/1.1`, ...headers, "", ""].join("\r\n"));
    } else {
      client.write("HTTP/1.1 200 Connection established\r\n\r\n");
    }
    pipeline(client, socket, ignoreBreak);
    pipeline(socket, client, ignoreBreak);
  }
}

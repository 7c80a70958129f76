import { execFile } from "node:child_process";
import { once } from "node:events";
import { createServer as createHttpServer, type IncomingMessage, request } from "node:http";
import { type AddressInfo, createServer, type Server, type Socket } from "node:net";
import { text } from "node:stream/consumers";
import { promisify } from "node:util";
import { expect, onTestFinished, test } from "vitest";
import { ProxyRelay } from "./ProxyRelay.ts";
import { chooseProxy } from "./proxyRules.ts";

async function listen(server: Server): Promise<string> {
  onTestFinished(() => void server.close());
  await once(server.listen(0, "127.0.0.1"), "listening");
  return `127.0.0.1:${(server.address() as AddressInfo).port}`;
}

async function relayWith(rules: string) {
  const relay = new ProxyRelay();
  relay.setRules(rules);
  return { host: "127.0.0.1", port: await relay.listen(() => ({ user: "ann", password: "p" })), agent: false };
}

/** Opens a tunnel through the relay, says "ping" and gives all that comes back. */
async function tunnel(rules: string, path: string): Promise<string> {
  const opening = request({ ...(await relayWith(rules)), method: "CONNECT", path }).end();
  const [, socket] = (await once(opening, "connect")) as [unknown, Socket];
  socket.write("ping");
  return text(socket);
}

const echo = (socket: Socket, prefix = "") => socket.once("data", (data) => socket.end(prefix + String(data)));

test("without rules it connects directly, and the server never sees the proxy's login", async () => {
  const web = await listen(
    createHttpServer((asked, answer) => answer.end(`${asked.url} ${asked.headers["proxy-authorization"]}`)),
  );
  const [answer] = (await once(request({ ...(await relayWith("")), path: `http://${web}/a?b` }).end(), "response")) as [
    IncomingMessage,
  ];
  expect(await text(answer)).toBe("/a?b undefined");
  expect(await tunnel("", await listen(createServer((socket) => echo(socket))))).toBe("ping");
});

test("it tunnels through an HTTP proxy with the login", async () => {
  const proxy = createHttpServer().on("connect", (asked: IncomingMessage, socket: Socket) => {
    socket.write("HTTP/1.1 200 OK\r\n\r\n");
    echo(socket, `${asked.url} ${asked.headers["proxy-authorization"]} `);
  });
  expect(await tunnel(await listen(proxy), "notes.invalid:443")).toBe(`notes.invalid:443 Basic ${btoa("ann:p")} ping`);
});

test("it tunnels through a SOCKS proxy", async () => {
  const proxy = createServer(async (socket) => {
    await once(socket, "data");
    socket.write(Uint8Array.of(5, 0));
    const [wish] = (await once(socket, "data")) as [Buffer];
    socket.write(Uint8Array.of(5, 0, 0, 1, 0, 0, 0, 0, 0, 0));
    echo(socket, `${wish.subarray(5, -2).toString()}:${wish.readUInt16BE(wish.length - 2)} `);
  });
  expect(await tunnel(`socks5://${await listen(proxy)}`, "notes.invalid:443")).toBe("notes.invalid:443 ping");
});

test.runIf(process.getuid?.() === 0)("it serves no other user of the machine", async () => {
  const { port } = await relayWith("");
  const web = await listen(createHttpServer((_asked, answer) => answer.end("read")));
  const script = `require("http").get({ port: ${port}, host: "127.0.0.1", path: "http://${web}/" })
    .on("response", () => console.log("served")).on("error", () => console.log("refused"))`;
  const ask = (uid: number) =>
    promisify(execFile)(process.execPath, ["-e", script], { uid, cwd: "/", env: {} }).then(({ stdout }) =>
      stdout.trim(),
    );
  expect([await ask(0), await ask(65534)]).toEqual(["served", "refused"]);
});

test.each([
  ["proxy.lan", "https", { protocol: "http", host: "proxy.lan", port: 80 }],
  ["https://[::1]:8443,direct://", "http", { protocol: "https", host: "::1", port: 8443 }],
  ["http=a.lan; https=b.lan:3128", "https", { protocol: "http", host: "b.lan", port: 3128 }],
  ["http=a.lan;socks=c.lan", "https", { protocol: "socks5", host: "c.lan", port: 1080 }],
  ["http=a.lan", "https", undefined],
  ["direct://", "http", undefined],
] as const)("the rules %s for %s", (rules, scheme, proxy) => {
  expect(chooseProxy(rules, scheme)).toEqual(proxy);
});

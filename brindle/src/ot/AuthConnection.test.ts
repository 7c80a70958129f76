import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { EditorAuth } from "../interface/EditorAuth.ts";
import { AuthConnection } from "./AuthConnection.ts";
import { browserHost } from "./PageHost.ts";

const AUTH: EditorAuth = {
  appId: "kb",
  docId: "a-note",
  userId: "ann",
  displayName: "Ann",
  permission: "w",
  token: "first",
};

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A link to a service that says only what the test makes it say. */
async function connect(answersHandshake = true, openingMs = 0) {
  const reAuth = vi.fn(() => Promise.resolve({ ...AUTH, token: "fresh" }));
  const sockets: SilentSocket[] = [];
  class SilentSocket extends EventTarget {
    static readonly CLOSING = 2;
    readyState = 1;
    bufferedAmount = 0;
    readonly sent: { a: string; auth?: EditorAuth }[] = [];

    constructor() {
      super();
      sockets.push(this);
      setTimeout(() => this.dispatchEvent(new Event("open")), openingMs);
    }

    send(text: string): void {
      this.sent.push(JSON.parse(text) as { a: string });
    }

    close(): void {
      this.readyState = 3;
    }
  }
  const fetch = vi.fn((_url: string) => Promise.resolve(Response.json({ read: "read" })));
  let changeNetwork = () => {};
  const link = new AuthConnection("wss://host/editor/kb/a-note", reAuth, {
    ...browserHost,
    fetch,
    WebSocket: SilentSocket,
    isOnline: () => true,
    onNetworkChange: (listener) => {
      changeNetwork = listener;
      return () => {};
    },
  });
  await link.init(AUTH);
  await vi.advanceTimersByTimeAsync(10);
  const say = async (frame: object) => {
    sockets.at(-1)?.dispatchEvent(new MessageEvent("message", { data: JSON.stringify(frame) }));
    await vi.advanceTimersByTimeAsync(0);
  };
  if (answersHandshake) await say({ a: "hs", protocol: 1, id: "client", type: "json0" });
  return { link, sockets, say, fetch, reAuth, changeNetwork };
}

test.each([true, false])(
  "silence brings pings after 50 s and a new socket after 150 s, with the handshake answered: %s",
  async (answersHandshake) => {
    const { link, sockets } = await connect(answersHandshake);
    const pings = () => sockets[0]?.sent.filter((frame) => frame.a === "ping").length;
    await vi.advanceTimersByTimeAsync(49_000);
    expect([link.connected, pings()]).toEqual([answersHandshake, 0]);
    await vi.advanceTimersByTimeAsync(100_000);
    expect([sockets.length, pings()]).toEqual([1, 99]);
    await vi.advanceTimersByTimeAsync(3000);
    expect([sockets.length, link.connected]).toEqual([2, false]);
  },
);

test("a socket that opens after 6 s, as by satellite, is used", async () => {
  const { link, sockets, say } = await connect(false, 6000);
  await vi.advanceTimersByTimeAsync(6000);
  await say({ a: "hs", protocol: 1, id: "client", type: "json0" });
  expect([sockets.length, link.connected]).toEqual([1, true]);
});

test.each([
  { what: "an answer", answers: true, unsentBytes: 0, sockets: 1 },
  { what: "silence", answers: false, unsentBytes: 0, sockets: 2 },
  { what: "silence while a long text goes out", answers: false, unsentBytes: 400_000, sockets: 1 },
])(
  "after a change of the network, $what on the socket leaves $sockets",
  async ({ answers, unsentBytes, ...expected }) => {
    const { sockets, say, changeNetwork } = await connect();
    Object.assign(sockets[0] ?? {}, { bufferedAmount: unsentBytes });
    changeNetwork();
    expect(sockets[0]?.sent.at(-1)?.a).toBe("ping");
    if (answers) await say({ a: "pong" });
    await vi.advanceTimersByTimeAsync(22_000);
    expect(sockets.length).toBe(expected.sockets);
  },
);

test("a clock that is put back hides no silence", async () => {
  const { sockets } = await connect();
  vi.setSystemTime(Date.now() - 3_600_000);
  await vi.advanceTimersByTimeAsync(210_000);
  expect(sockets.length).toBe(2);
});

test("a refused token is replaced for the next handshake, five times in a row at most", async () => {
  const { link, sockets, say, reAuth, fetch } = await connect();
  const onError = vi.fn();
  link.events.on("error", onError);
  await say({ err: 1001 });
  await vi.waitFor(() => expect(link.token).toBe("fresh"), 30_000);
  sockets[0]?.dispatchEvent(new Event("close"));
  await vi.advanceTimersByTimeAsync(2600);
  expect(sockets.map((socket) => socket.sent[0]?.auth?.token)).toEqual(["first", "fresh"]);

  for (let refusal = 2; refusal <= 6; refusal++) await say({ err: 1001 });
  expect([reAuth.mock.calls.length, sockets[1]?.readyState]).toEqual([5, 3]);
  expect(onError).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ code: 1001 }));
  expect(fetch.mock.calls.flat()).not.toContain("https://host/editor/kb/a-note/logout");
});

test.each([
  { err: 1002, event: "error", staysOpen: true },
  { err: 1003, event: "maxUsersError", staysOpen: false },
  { err: 1004, event: "requestReloadError", staysOpen: false },
] as const)("the frame $err is reported as $event", async ({ err, event, staysOpen }) => {
  const { link, say, sockets } = await connect();
  const listener = vi.fn(() => {
    if (!staysOpen) throw new Error("a listener that fails must not keep the link open");
  });
  link.events.on(event, listener);
  await say({ err });
  await vi.advanceTimersByTimeAsync(5000);
  expect([listener.mock.calls.length, link.connected, sockets.length]).toEqual([1, staysOpen, 1]);
});

import { randomUUID } from "node:crypto";
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import type { WebSocket } from "ws";
import { PAGE_ORIGIN } from "../../bridge/addresses.ts";
import type { Parcel } from "./pageProtocol.ts";

/** A page that has reloaded meanwhile never comes for its parcel. */
const KEEP_MS = 60_000;

/**
 * Carries the messages that hold large byte arrays, which the pipe could only take as Base64 inside JSON. Each
 * message has a socket of its own: its byte arrays as binary frames, then its text. An HTTP request would not do,
 * because Chromium copies the body of an intercepted request into the pipe.
 */
export class ParcelPost {
  private readonly waiting = new Map<string, Parcel>();

  /** `findReceiver` gives the window that a secret belongs to. Resolves with the port. */
  async listen(findReceiver: (secret: string) => ((parcel: Parcel) => void) | undefined): Promise<number> {
    const server = createServer((_request, response) => response.writeHead(426).end());
    server.on("upgrade", async (request, connection, head) => {
      connection.on("error", () => connection.destroy());
      const [, secret = "", ticket] = (request.url ?? "").split("/");
      const receive = request.headers.origin === PAGE_ORIGIN ? findReceiver(secret) : undefined;
      if (!receive) return connection.destroy();
      // Most runs send no parcel, and the package takes a while to load.
      const { WebSocketServer } = await import("ws");
      new WebSocketServer({ noServer: true, maxPayload: 0 }).handleUpgrade(request, connection, head, (socket) => {
        socket.on("error", () => socket.terminate());
        if (ticket) this.handOut(socket, ticket);
        else this.takeIn(socket, receive);
      });
    });
    await once(server.listen(0, "127.0.0.1"), "listening");
    return (server.address() as AddressInfo).port;
  }

  /** Keeps a parcel for the page that shows the returned ticket. */
  deposit(parcel: Parcel): string {
    const ticket = randomUUID();
    this.waiting.set(ticket, parcel);
    setTimeout(() => this.waiting.delete(ticket), KEEP_MS).unref();
    return ticket;
  }

  private handOut(socket: WebSocket, ticket: string): void {
    const parcel = this.waiting.get(ticket);
    this.waiting.delete(ticket);
    if (!parcel) return socket.terminate();
    for (const frame of [...parcel.bytes, parcel.text]) socket.send(frame);
    socket.close(1000);
  }

  private takeIn(socket: WebSocket, receive: (parcel: Parcel) => void): void {
    const bytes: Uint8Array[] = [];
    socket.on("message", (frame: Buffer, isBinary) => {
      if (isBinary) return void bytes.push(frame);
      socket.close(1000);
      receive({ text: frame.toString(), bytes });
    });
  }
}

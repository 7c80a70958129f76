import { once } from "node:events";
import { type AddressInfo, connect, createServer, type Socket } from "node:net";
import { pipeline, Transform } from "node:stream";
import { onTestFinished } from "vitest";

/** A request for a script, a style sheet or a font of the build. */
const BUILD_FILE = /^GET \/(?!(?:as|ks|api|editor|share)\/)\S+\.(?:js|css|woff2) HTTP/;

/**
 * One client's way to a server, which a test can cut. The server hands out addresses by the request's host, so a
 * client that signs in at `url` sends everything through here: pages, the sync worker and the editor's socket.
 * The build's own files pass a cut, as they do in a browser that has had the time to copy them.
 */
export class NetworkCable {
  url = "";
  private isCut = false;
  /** The open connections, and whether the last request of each was for a file of the build. */
  private readonly sockets = new Map<Socket, boolean>();
  private readonly server = createServer({ noDelay: true });

  static async to(serverUrl: string): Promise<NetworkCable> {
    const cable = new NetworkCable();
    const port = Number(new URL(serverUrl).port);
    cable.server.on("connection", (client) => cable.carry(client, port));
    await once(cable.server.listen(0, "127.0.0.1"), "listening");
    cable.url = `http://localhost:${(cable.server.address() as AddressInfo).port}`;
    return cable;
  }

  /** Until the test ends, at the latest: a failure must not reach the next one. */
  cut(): void {
    onTestFinished(() => this.mend());
    this.isCut = true;
    for (const [socket, loadsBuildFile] of this.sockets) if (!loadsBuildFile) socket.destroy();
  }

  mend(): void {
    this.isCut = false;
  }

  dispose(): void {
    for (const socket of this.sockets.keys()) socket.destroy();
    this.server.close();
  }

  private carry(client: Socket, port: number): void {
    this.sockets.set(client, true);
    const gate = new Transform({
      transform: (chunk: Buffer, _encoding, pass) => {
        const loadsBuildFile = BUILD_FILE.test(chunk.toString("latin1", 0, 200));
        this.sockets.set(client, loadsBuildFile);
        pass(this.isCut && !loadsBuildFile ? new Error("The cable is cut") : null, chunk);
      },
    });
    pipeline(client, gate, connect({ port, host: "127.0.0.1", noDelay: true }), client, () =>
      this.sockets.delete(client),
    );
  }
}

import { once } from "node:events";
import { type AddressInfo, connect, createServer, type Socket } from "node:net";
import { pipeline } from "node:stream";

/**
 * One client's way to a server, which a test can cut. The server hands out addresses by the request's host, so a
 * client that signs in at `url` sends everything through here: pages, the sync worker and the editor's socket.
 */
export class NetworkCable {
  url = "";
  private isCut = false;
  private readonly sockets = new Set<Socket>();
  private readonly server = createServer({ noDelay: true });

  static async to(serverUrl: string): Promise<NetworkCable> {
    const cable = new NetworkCable();
    const port = Number(new URL(serverUrl).port);
    cable.server.on("connection", (client) => {
      if (cable.isCut) return void client.destroy();
      cable.sockets.add(client);
      pipeline(client, connect({ port, host: "127.0.0.1", noDelay: true }), client, () => cable.sockets.delete(client));
    });
    await once(cable.server.listen(0, "127.0.0.1"), "listening");
    cable.url = `http://localhost:${(cable.server.address() as AddressInfo).port}`;
    return cable;
  }

  cut(): void {
    this.isCut = true;
    for (const socket of this.sockets) socket.destroy();
  }

  mend(): void {
    this.isCut = false;
  }

  dispose(): void {
    this.cut();
    this.server.close();
  }
}

import { once } from "node:events";
import type { AddressInfo, Server } from "node:net";

/**
 * Has the server listen on the first of these loopback ports that nobody has, and gives it. To look for a free one first
 * would leave somebody else the time to take it.
 * @throws what the last port answered, when none can be had.
 */
export async function listenOnFreePort(server: Server, ports: number[]): Promise<number> {
  let refusal: unknown;
  for (const port of ports) {
    try {
      await once(server.listen(port, "127.0.0.1"), "listening");
      return (server.address() as AddressInfo).port;
    } catch (error) {
      refusal = error;
    }
  }
  throw refusal;
}

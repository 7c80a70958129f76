import type { Socket } from "node:net";

const VERSION = 5;
const NO_LOGIN = 0;
const CONNECT = 1;
const SUCCEEDED = 0;
const ADDRESS = { ipv4: 1, name: 3, ipv6: 4 };

/** Takes exactly so many bytes and leaves the rest in the stream. */
function read(socket: Socket, length: number): Promise<Buffer> {
  return new Promise((resolve, reject) => {
    const fail = () => reject(new Error("the proxy closed the connection"));
    const attempt = () => {
      const bytes = socket.read(length) as Buffer | null;
      if (!bytes) return;
      socket.off("readable", attempt).off("close", fail);
      resolve(bytes);
    };
    socket.on("readable", attempt).on("close", fail);
    attempt();
  });
}

/** Asks a SOCKS 5 proxy to connect its socket to a host, which the proxy resolves. */
export async function openSocksTunnel(socket: Socket, host: string, port: number): Promise<void> {
  const refuse = () => {
    socket.destroy();
    throw new Error("the proxy refused the connection");
  };
  socket.write(Uint8Array.of(VERSION, 1, NO_LOGIN));
  if ((await read(socket, 2))[1] !== NO_LOGIN) refuse();
  const name = Buffer.from(host);
  socket.write(Uint8Array.of(VERSION, CONNECT, 0, ADDRESS.name, name.length, ...name, port >> 8, port & 0xff));
  // The reply ends with an address, whose first byte is read here, and a port of two bytes.
  const [, status, , addressType, firstByte = 0] = await read(socket, 5);
  if (status !== SUCCEEDED) refuse();
  const restOfAddress = addressType === ADDRESS.name ? firstByte : addressType === ADDRESS.ipv6 ? 15 : 3;
  await read(socket, restOfAddress + 2);
}

import { createServer } from "node:net";

function isFree(port: number): Promise<boolean> {
  return new Promise((resolve) => {
    const probe = createServer();
    probe.once("error", () => resolve(false));
    probe.listen(port, "127.0.0.1", () => probe.close(() => resolve(true)));
  });
}

/** The first loopback port from `first` up to, but without, `end` that nobody listens on. */
export async function findFreePort(first: number, end: number): Promise<number | undefined> {
  for (let port = first; port < end; port++) if (await isFree(port)) return port;
  return undefined;
}

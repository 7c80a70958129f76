import { readFileSync } from "node:fs";
import type { Socket } from "node:net";

const LOOPBACK = "0100007F";

function addressOf(port: number | undefined): string {
  return `${LOOPBACK}:${(port ?? 0).toString(16).toUpperCase().padStart(4, "0")}`;
}

/**
 * Whether the other end of a loopback connection belongs to this user, as Chromium does. Only Linux tells; elsewhere the
 * answer is yes.
 */
export function isFromThisUser({ remotePort, localPort }: Pick<Socket, "remotePort" | "localPort">): boolean {
  if (process.platform !== "linux") return true;
  const ends = ` ${addressOf(remotePort)} ${addressOf(localPort)} `;
  const connections = readFileSync("/proc/net/tcp", "utf8").split("\n");
  const userId = connections
    .find((line) => line.includes(ends))
    ?.trim()
    .split(/\s+/)[7];
  return userId === String(process.getuid?.());
}

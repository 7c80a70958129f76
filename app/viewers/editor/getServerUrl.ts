import type { KbEntity } from "../../../sdk/index.ts";

/** The websocket address of a knowledge base's editing service. */
export function getServerUrl({ kbServer }: Pick<KbEntity, "kbServer">): string {
  return `${kbServer}/editor`.replace(/^http(s?):/, "ws$1:");
}

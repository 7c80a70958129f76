import type { OrvApp } from "../../main/bridge/index.ts";

/** The page's bridge to the desktop shell. The worker has none. */
export function findBridge(): OrvApp | undefined {
  return (globalThis as { orvApp?: OrvApp }).orvApp;
}

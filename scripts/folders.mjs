import { join, resolve } from "node:path";

export const rootDir = join(import.meta.dirname, "..");

/** Where the build goes. `ORVELLA_DIST` lets several builds stand side by side. */
export const distDir = resolve(rootDir, process.env.ORVELLA_DIST ?? "dist");

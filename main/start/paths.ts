import { join } from "node:path";
import { PAGE_ORIGIN } from "../bridge/addresses.ts";

/** The build's root: this code runs bundled, from its folder "main". */
export const buildDir = join(import.meta.dirname, "..");

export function resolveHtmlPath(name: string): string {
  return `${PAGE_ORIGIN}/${name}`;
}

/** The build copies the assets folder into its root. */
export function getAssetPath(...parts: string[]): string {
  return join(buildDir, ...parts);
}

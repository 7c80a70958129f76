import type { ShellWindow } from "../shell/Shell.ts";
import { assert } from "./assert.ts";

/** Calls a global function of a page and waits for it. The name comes from a page, so it must be a plain identifier. */
export async function callPageFunction(
  window: Pick<ShellWindow, "evaluate"> | undefined,
  name: string,
  ...args: unknown[]
): Promise<void> {
  assert(window, "the page is gone");
  assert(/^[A-Za-z_$][\w$]*$/.test(name), "not a function name");
  await window.evaluate(`window.${name}(${args.map((arg) => JSON.stringify(arg ?? null)).join(", ")})`);
}

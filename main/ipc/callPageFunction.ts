import { randomUUID } from "node:crypto";
import type { ShellWindow } from "../shell/Shell.ts";
import { assert } from "./assert.ts";

type Page = Pick<ShellWindow, "evaluate">;

/** In letters. Chromium ends the whole conversation at a command of 100 MB, and a large photo as text is longer. */
const LONGEST_PIECE = 30_000_000;

/** @returns An expression that gives the page what the text stands for, once. */
async function sendInPieces(window: Page, json: string): Promise<string> {
  const pieces = `window["${randomUUID()}"]`;
  for (let start = 0; start < json.length; start += LONGEST_PIECE) {
    const piece = JSON.stringify(json.slice(start, start + LONGEST_PIECE));
    await window.evaluate(`void (${pieces} ??= []).push(${piece})`);
  }
  return `((json) => delete ${pieces} && JSON.parse(json))(${pieces}.join(""))`;
}

/** Calls a global function of a page and waits for it. The name comes from a page, so it must be a plain identifier. */
export async function callPageFunction(window: Page | undefined, name: string, ...args: unknown[]): Promise<void> {
  assert(window, "the page is gone");
  assert(/^[A-Za-z_$][\w$]*$/.test(name), "not a function name");
  const json = JSON.stringify(args.map((arg) => arg ?? null));
  const list = json.length > LONGEST_PIECE ? await sendInPieces(window, json) : json;
  await window.evaluate(`window.${name}(...${list})`);
}

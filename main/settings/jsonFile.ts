import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { isPlainObject } from "es-toolkit";
import type { FileLog } from "../start/FileLog.ts";

/**
 * The record in a file; an empty one when there is none. What is damaged or may not be read is set aside, and must not stop
 * the start.
 */
export function readJsonFile(path: string, log: FileLog): Record<string, unknown> {
  if (!existsSync(path)) return {};
  try {
    const value: unknown = JSON.parse(readFileSync(path, "utf8"));
    if (isPlainObject(value)) return value as Record<string, unknown>;
  } catch {
    // Reported below, without the parser's message: that quotes the content.
  }
  log.error(`${path} is damaged and was set aside`);
  rmSync(`${path}.damaged`, { recursive: true, force: true });
  renameSync(path, `${path}.damaged`);
  return {};
}

/** Replaces the file in one step. Only its owner can read it. */
export function writeJsonFile(path: string, value: object): void {
  mkdirSync(dirname(path), { recursive: true, mode: 0o700 });
  writeFileSync(`${path}.new`, JSON.stringify(value, null, 2), { mode: 0o600, flush: true });
  renameSync(`${path}.new`, path);
}

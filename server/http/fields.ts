import { z } from "zod";
import { withoutExtraMarks } from "../../base/index.ts";
import type { Call } from "./Call.ts";

const MAX_PAGE_SIZE = 1000;
const DEFAULT_PAGE_SIZE = 200;

/** An id that a client made up. Wider than the usual 8-4-4-4-12 form, but safe in any address. */
export const guidField = z.string().regex(/^[\w-]{1,64}$/, "not a guid");

/** Clients write flags as booleans or as numbers; we store 0 and 1. */
export const flagField = z
  .union([z.boolean(), z.number()])
  .nullish()
  .transform((value) => (value ? 1 : 0));

/**
 * Lists travel in pages, and clients take one with fewer records than they asked for as the last. So a page can't end
 * where it grows too long to be sent: it is the records that stay short.
 */
const MAX_LINE_LENGTH = 10_000;
/** Of what the application writes, and nobody types. */
const MAX_CODE_LENGTH = 255;
/** Enough for some 500 guids. */
const MAX_GUIDS_LENGTH = 20_000;
/** Of any calendar. Pages can't write a later one. */
const MAX_TIME_MS = Date.UTC(9999, 11, 31);

/** A text as records hold it, which others' lists show. It is cut, not refused: a client would offer it again for ever. */
export function toLine(text: string, maxLength = MAX_LINE_LENGTH): string {
  return withoutExtraMarks(text.slice(0, maxLength)).replace(/[\uD800-\uDBFF]$/, "");
}

/** For guids that are joined by "*" or ",". None is cut in two. */
export function toGuids(text: string): string {
  return text.length > MAX_GUIDS_LENGTH ? text.slice(0, MAX_GUIDS_LENGTH + 1).replace(/[,*][^,*]*$/, "") : text;
}

export const lineField = z.string().transform((text) => toLine(text));

/** One that may be absent or null, both of which read as empty. */
export const textField = lineField.nullish().transform((value) => value ?? "");

export const codeField = z
  .string()
  .nullish()
  .transform((code) => toLine(code ?? "", MAX_CODE_LENGTH));

export const guidsField = z
  .string()
  .nullish()
  .transform((guids) => toGuids(guids ?? ""));

/** In ms since 1970. One that can't be is taken for now. */
export const timeField = z
  .number()
  .transform((time) => (Math.abs(time) <= MAX_TIME_MS ? time : Date.now()))
  .default(() => Date.now());

export const nameField = z.string().trim().min(1).max(255);

/** A page of a list by version: the entries above `version`, ascending, at most `count`. */
export interface VersionPage {
  version: number;
  count: number;
}

export function pageSize(call: Call, name = "count"): number {
  return Math.max(0, Math.min(call.queryNumber(name, DEFAULT_PAGE_SIZE), MAX_PAGE_SIZE));
}

export function versionPage(call: Call): VersionPage {
  return { version: call.queryNumber("version", 0), count: pageSize(call) };
}

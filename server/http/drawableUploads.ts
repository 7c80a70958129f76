import { readFile } from "node:fs/promises";
import { isDrawable, isDrawableFile } from "../../base/index.ts";
import { askProcess } from "../askProcess.ts";

/** Everybody waits while one up to this size is checked. A larger one gets a process. */
const MOST_BYTES_HERE = 1_000_000;
/** That may take some seconds for it. With three times as much, small shapes fill the memory that it may use. */
const MOST_BYTES = 30_000_000;
const MOST_REMEMBERED = 10_000;

const knownPages = new Map<string, boolean>();
const knownUploads = new Map<string, Promise<boolean>>();

function remember<Answer>(known: Map<string, Answer>, key: string, answer: Answer): Answer {
  if (known.size >= MOST_REMEMBERED) known.clear();
  known.set(key, answer);
  return answer;
}

async function check(path: string, size: number): Promise<boolean> {
  if (size <= MOST_BYTES_HERE) return isDrawableFile(await readFile(path));
  if (size > MOST_BYTES) return false;
  return (await askProcess<boolean>(import.meta.url, "drawingProcess", path)) ?? false;
}

/** The files of a store never change, so each is checked once. */
export function isDrawableUpload(path: string, size: number): Promise<boolean> {
  const known = knownUploads.get(path);
  if (known) return known;
  const answer = remember(knownUploads, path, check(path, size));
  answer.catch(() => knownUploads.delete(path));
  return answer;
}

/** @param key Names this state of the page. */
export function isDrawablePage(key: string, page: string): boolean {
  return knownPages.get(key) ?? remember(knownPages, key, isDrawable(page, true));
}

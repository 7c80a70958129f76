import { setImmediate as nextTurn } from "node:timers/promises";
import { mapValues, omit } from "es-toolkit";
import type { EmbedData } from "../../commons/index.ts";
import { type DocStorage, type NoteKey, STEPS_PER_TURN } from "./DocStorage.ts";

/** Every letter that was typed before the password brings the whole text along. */
const MAX_ADDED_LENGTH = 5_000_000;

/** Gives a part of a note's past as people may see it and bring it back. */
type Seal = <Past>(past: Past) => Past;

/**
 * `replace` may put another record in the place of each encrypted text that isn't empty. It meets later writes first, since
 * they tell what a replay ends with.
 */
function mapTexts(value: unknown, replace: (text: EmbedData) => EmbedData | void): unknown {
  if (typeof value !== "object" || value === null) return value;
  if (Array.isArray(value))
    return value
      .toReversed()
      .map((item) => mapTexts(item, replace))
      .reverse();
  const record = value as EmbedData;
  return (record.realText && replace(record)) || mapValues(record, (field) => mapTexts(field, replace));
}

/**
 * An encrypted text that its owner has given a password has had it from the beginning, unless a copy is open in the note.
 * What is stored stays: devices compare their copies with it.
 * @param past All that will be sealed. Usually it holds no such text, and the history needn't be searched.
 */
export async function createSeal(storage: DocStorage, note: NoteKey, past: unknown): Promise<Seal> {
  let isOpen = false;
  mapTexts(past, (text) => void (isOpen ||= !text.hasPassword));
  // As they were when they got their passwords.
  const sealed = new Map<string, EmbedData>();
  const keyOf = ({ id, ownerId }: EmbedData) => JSON.stringify([id, ownerId]);
  for (let v = 0; isOpen && v < storage.latest(note); v += STEPS_PER_TURN) {
    for (const write of storage.findOps(note, v, v + STEPS_PER_TURN, '"hasPassword":true'))
      mapTexts(write, (text) => {
        const isOwners = text.ownerId === write.m?.createdBy?.userId;
        if (text.hasPassword && isOwners && !sealed.has(keyOf(text))) sealed.set(keyOf(text), text);
      });
    await nextTurn();
  }
  if (sealed.size === 0) return (value) => value;
  mapTexts(storage.read(note).data, (text) => {
    if (!text.hasPassword) sealed.delete(keyOf(text));
  });
  let room = MAX_ADDED_LENGTH;
  return <Past>(value: Past) =>
    mapTexts(value, (text) => {
      const then = text.hasPassword ? undefined : sealed.get(keyOf(text));
      room -= then ? String(then.realText).length : 0;
      return then && room < 0 ? omit(then, ["realText", "hasPassword"]) : then;
    }) as Past;
}

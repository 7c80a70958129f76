import { newGuid, toGuid } from "../../base/index.ts";

const ALPHABET = "0123456789abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ-_";
/** The weights of the six characters that stand for 32 bits of a guid. */
const WEIGHTS = [5, 4, 3, 2, 1, 0].map((power) => 64 ** power);

function guid2sid(guid: unknown): string | null {
  if (typeof guid !== "string") return null;
  const values = (guid.replaceAll("-", "").match(/.{8}/g) ?? []).map((hex) => Number.parseInt(hex, 16));
  return values.flatMap((value) => WEIGHTS.map((weight) => ALPHABET[Math.floor(value / weight) % 64])).join("");
}

function sid2guid(sid: string): string | null {
  if (!/^[\w-]{24}$/.test(sid)) return null;
  const values = (sid.match(/.{6}/g) ?? []).map((group) =>
    WEIGHTS.reduce((sum, weight, at) => sum + weight * ALPHABET.indexOf(group.charAt(at)), 0),
  );
  return toGuid(values.map((value) => value.toString(16).padStart(8, "0")).join(""));
}

/** Random guids, and their 24-character short form for addresses. What can't be converted gives null. */
export const GuidTools = { gen: newGuid, guid2sid, sid2guid };

import { expect, test } from "vitest";
import { decode, encode, pack } from "./pageProtocol.ts";

test("what JSON lacks crosses too, and data that looks like our marks stays data", () => {
  const value = [
    undefined,
    null,
    Uint8Array.of(0, 255),
    new Date(5),
    new Error("no"),
    { $orv: ["date", 1], more: [new Date(6)] },
  ];
  expect(decode(encode(value))).toStrictEqual(value);
});

test("large byte arrays, also many small ones, stay out of the text", () => {
  const value = {
    large: new Uint8Array(1 << 20).fill(1),
    many: Array.from({ length: 50 }, () => new Uint8Array(9999)),
  };
  const { text, bytes } = pack(value);
  expect(text.length).toBeLessThan(100_000);
  expect(encode(decode(text, bytes))).toBe(encode(value));
});

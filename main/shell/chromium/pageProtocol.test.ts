import { expect, test } from "vitest";
import { decode, encode } from "./pageProtocol.ts";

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

import { expect, test } from "vitest";
import { formatBytes } from "./formatBytes.ts";

test.each([
  [0, "0 Bytes"],
  [1000, "1000 Bytes"],
  [1024, "1 KB"],
  [1536, "1.5 KB"],
  [123_456_789, "117.74 MB"],
])("%i bytes are %s", (bytes, text) => {
  expect(formatBytes(bytes)).toBe(text);
});

import { expect, test } from "vitest";
import { dataURLtoFile } from "./dataURLtoFile.ts";

test.each([
  ["image/png", /^\d+\.png$/],
  ["image/x-unheard-of", /^\d+$/],
])("%s", async (type, name) => {
  const file = dataURLtoFile(`data:${type};base64,AP8Q`);
  expect(file.name).toMatch(name);
  expect(file.type).toBe(type);
  expect([...new Uint8Array(await file.arrayBuffer())]).toEqual([0, 255, 16]);
});

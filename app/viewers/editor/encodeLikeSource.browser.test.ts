import { expect, test } from "vitest";
import { encodeLikeSource } from "./encodeLikeSource.ts";

test.each([
  { source: "image/jpeg", transparent: false, stored: "image/jpeg" },
  { source: "image/jpeg", transparent: true, stored: "image/png" },
  { source: "image/png", transparent: false, stored: "image/png" },
])("an edited picture from $source, transparent: $transparent, is stored as $stored", async (example) => {
  const canvas = new OffscreenCanvas(300, 300);
  const context = canvas.getContext("2d");
  context?.fillRect(0, 0, 300, example.transparent ? 299 : 300);
  const edited = new File([await canvas.convertToBlob()], "Image.png", { type: "image/png" });
  const { type, size } = await encodeLikeSource(edited, await createImageBitmap(edited), example.source);
  expect(type).toBe(example.stored);
  expect(size).toBeGreaterThan(0);
});

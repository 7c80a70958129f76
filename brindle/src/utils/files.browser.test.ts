import { expect, test } from "vitest";
import { downloadImageToFile } from "./downloader.ts";
import { getFileExt, hashFile, sha256String } from "./file.ts";
import { convertImageSrcToPng } from "./image.ts";

test("a file's hash is that of its whole content, across slices", async () => {
  expect(sha256String("")).toBe("47DEQpj8HBSa-_TImW-5JCeuQeRkm5NMpJWZG3hSuFU");
  const content = `${"x".repeat(102_399)}你`;
  expect(await hashFile(new Blob([content]))).toBe(sha256String(content));
});

test("an extension is what follows the last dot", () => {
  expect([undefined, "a", "a.tar.gz", ".rc"].map((name) => getFileExt(name))).toEqual(["", "", "gz", "rc"]);
});

test("a download is named by its media type, and an unknown type gives none", async () => {
  expect((await downloadImageToFile("data:image/svg+xml;charset=utf-8,<svg/>"))?.name).toMatch(/^\d+\.svg$/);
  expect(await downloadImageToFile("data:made/up,x")).toBeNull();
});

test("an SVG without a size becomes a PNG of its view box", async () => {
  const svg = btoa('<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 40 30"/>');
  const { width, height } = await createImageBitmap(await convertImageSrcToPng(`data:image/svg+xml;base64,${svg}`));
  expect([width, height]).toEqual([40, 30]);
  await expect(convertImageSrcToPng("data:image/png,x")).rejects.toThrow("Failed to get image blob");
});

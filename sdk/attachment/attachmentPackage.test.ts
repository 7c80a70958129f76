/*
 * Checks that packing and unpacking an attachment undo each other, that a package has exactly one
 * entry, and that the unpacked size is limited. Packages come from packAttachment or straight from
 * fflate, so other writers' archives are covered too.
 */
import { Unzip, UnzipPassThrough, unzipSync, zipSync } from "fflate";
import { expect, test } from "vitest";
import { constants } from "../core/constants.ts";
import { packAttachment, unpackAttachment } from "./attachmentPackage.ts";

const text = new TextEncoder().encode("again and again and again and again");

test.each([
  { name: "empty.txt", bytes: new Uint8Array() },
  { name: "报告 1.txt", bytes: text },
  { name: "inner.zip", bytes: zipSync({ a: text, b: text }) },
])("$name is packed as the one entry of a zip archive, and unpacked without a copy", async ({ name, bytes }) => {
  const packed = new Uint8Array(await (await packAttachment(name, new Blob([bytes]))).arrayBuffer());
  expect(unzipSync(packed)).toEqual({ [name]: bytes });
  expect(unpackAttachment(packed)).toEqual(bytes);
  // Equal buffers prove that a stored entry comes back as a view. A caller that changes the result
  // changes the package as well.
  expect(unpackAttachment(packed).buffer).toBe(packed.buffer);

  // A streaming reader meets an entry's own header before the directory at the end, so the size is
  // known here only if that header carries it.
  const streamed: Uint8Array<ArrayBuffer>[] = [];
  const reader = new Unzip((entry) => {
    expect([entry.name, entry.size]).toEqual([name, bytes.length]);
    entry.ondata = (_error, chunk) => streamed.push(new Uint8Array(chunk));
    entry.start();
  });
  reader.register(UnzipPassThrough);
  reader.push(packed, true);
  expect(new Uint8Array(await new Blob(streamed).arrayBuffer())).toEqual(bytes);
});

test("a compressed package is read, one with two entries is not", () => {
  expect(unpackAttachment(zipSync({ a: text }, { level: 9 }))).toEqual(text);
  expect(() => unpackAttachment(zipSync({ a: text, b: text }))).toThrow(
    "should have 1 file in att qmz file, but found: 2",
  );
});

test("a small package that unpacks to more than a file may have is refused", () => {
  // Zeros shrink to almost nothing, so the package stays under 1 MB while its content is 1,000,000
  // bytes over the limit. A check of the packed length alone would let it through.
  const packed = zipSync({ a: new Uint8Array(constants.SizeLimit + 1_000_000) }, { level: 1 });
  expect(packed.length).toBeLessThan(1_000_000);
  expect(() => unpackAttachment(packed)).toThrow(expect.objectContaining({ extern: "TooLarge" }));
});

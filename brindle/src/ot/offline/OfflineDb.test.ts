import { expect, test } from "vitest";
import { text2doc } from "../../../../commons/index.ts";
import { decodeDocData } from "./OfflineDb.ts";

const bytesOf = (text: string) => new TextEncoder().encode(text);

test("of what is stored, only a document counts as one, so that the service's takes the place of anything else", () => {
  const doc = text2doc("text");
  expect([doc, bytesOf(JSON.stringify(doc))].map(decodeDocData)).toEqual([doc, doc]);
  const damaged = [bytesOf(JSON.stringify(doc).slice(0, -9)), ...["", "null", "{}", '{"blocks":5}'].map(bytesOf)];
  expect([...damaged, null as never].map(decodeDocData)).toEqual(Array(6).fill(null));
});

import { editOp, insertOp, moveOp, removeOp, type as json1, type Doc, type JSONOp } from "ot-json1";
import fuzz from "ot-fuzzer";
import { expect, test } from "vitest";
import { applyOp } from "./applyOp.ts";

const { randomInt } = fuzz;

type Path = (string | number)[];

/** A random place that exists, or, with `isNew`, one where something can be inserted. */
function randomPath(doc: Doc, isNew: boolean): Path {
  if (typeof doc !== "object" || doc === null) return [];
  const keys: Path = Array.isArray(doc) ? [...doc.keys()] : Object.keys(doc);
  const key = keys[randomInt(keys.length)];
  const below = key === undefined ? [] : randomPath((doc as Record<string | number, Doc>)[key] as Doc, isNew);
  if (key !== undefined && (below.length > 0 || !isNew) && randomInt(3)) return [key, ...below];
  if (!isNew) return key === undefined ? [] : [key];
  return [Array.isArray(doc) ? randomInt(doc.length + 1) : `new${randomInt(1e9)}`];
}

function randomStep(doc: Doc): JSONOp {
  const existing = randomPath(doc, false);
  const value = existing.reduce<Doc>((place, key) => (place as Record<string | number, Doc>)[key] as Doc, doc);
  const roll = randomInt(6);
  if (existing.length > 0 && roll === 0) return removeOp(existing);
  if (typeof value === "number" && roll < 4) return editOp(existing, "number", 1);
  if (existing.length > 0 && roll === 1) {
    const target = randomPath(json1.apply(doc, removeOp(existing)) as Doc, true);
    if (target.length > 0) return moveOp(existing, target);
  }
  const values = [null, 1, "text", [], [1, [2], 3], { a: 1, b: [] }];
  return insertOp(randomPath(doc, true), values[randomInt(values.length)] as Doc);
}

test("any operation gives what the library makes of it, and leaves the document alone", () => {
  let doc: Doc = {};
  for (let run = 0; run < 5000; run++) {
    let op: JSONOp = null;
    let expected: Doc = doc;
    for (let steps = 1 + randomInt(8); steps > 0; steps--) {
      const step: JSONOp = randomStep(expected);
      op = json1.compose(op, step);
      expected = json1.apply(expected, step) as Doc;
    }
    const before = JSON.stringify(doc);
    expect(applyOp(doc, op), JSON.stringify({ doc, op })).toEqual(json1.apply(doc, op));
    expect(JSON.stringify(doc)).toBe(before);
    doc = JSON.stringify(expected).length > 1500 ? { list: [1, 2, [3]] } : expected;
  }
});

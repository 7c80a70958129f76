import { describe, expect, test } from "vitest";
import { ListRules } from "./ListRules.ts";
import type { ListItem } from "./ListTree.ts";

interface Line {
  name: string;
  item?: ListItem;
}

/**
 * Lines such as "  b2. name": two blanks per level, a letter for the group, the number, then "." for a numbered item,
 * "-" for a bulleted one or "~" for one without a marker. A bare name is a paragraph. Printing letters the groups anew
 * in the order in which they appear.
 */
function outline(source: string[], strict = false) {
  const lines = source.map((text): Line => {
    const [, indent = "", groupId, start, marker, name = text] = /^( *)([a-z])(\d+)([.~-]) (.*)$/.exec(text) ?? [];
    if (!groupId) return { name };
    const level = indent.length / 2 + 1;
    return { name, item: { level, groupId, start: Number(start), ordered: marker !== "-", textOnly: marker === "~" } };
  });
  const getItem = ({ item, name }: Line) => item ?? expect.unreachable(`${name} is no list item`);
  const rules = new ListRules<Line>({
    getPrevious: (line) => lines[lines.indexOf(line) - 1] ?? null,
    getNext: (line) => lines[lines.indexOf(line) + 1] ?? null,
    isList: (line) => line.item !== undefined,
    getItem,
    getHeading: (line) => /^#+/.exec(line.name)?.[0].length,
    getGroup: (line) => lines.filter((other) => other.item?.groupId === getItem(line).groupId),
    isStrict: () => strict,
    change: (line, changes) => (line.item = { ...getItem(line), ...changes }),
  });
  const print = () => {
    const groups = [...new Set(lines.flatMap((line) => line.item?.groupId ?? []))];
    return lines.map(({ name, item }) => {
      if (!item) return name;
      const marker = item.textOnly ? "~" : item.ordered ? "." : "-";
      return `${"  ".repeat(item.level - 1)}${"abcdefgh"[groups.indexOf(item.groupId)]}${item.start}${marker} ${name}`;
    });
  };
  // The item that a case acts on is named X.
  const x = lines.find((line) => line.name.endsWith("X")) ?? expect.unreachable("no line X");
  return { rules, lines, x, print };
}

type Case = [name: string, before: string[], after: string[]];

function cases(act: (list: ReturnType<typeof outline>) => void, table: Case[], strict = false): void {
  test.each(table)("%s", (_name, before, after) => {
    const list = outline(before, strict);
    act(list);
    expect(list.print()).toEqual(after);
  });
}

describe("renumbering", () => {
  cases(
    ({ rules, x }) => rules.renumber(x),
    [
      ["counts across a paragraph", ["a1. p", "a2. q", "gap", "a9. X"], ["a1. p", "a2. q", "gap", "a3. X"]],
      ["skips items without a marker", ["a4. X", "a4~ p", "a4. q"], ["a4. X", "a4~ p", "a5. q"]],
      [
        "leaves other groups and levels",
        ["a1. X", "  a7. p", "b5. q", "a5. r"],
        ["a1. X", "  a7. p", "b5. q", "a2. r"],
      ],
    ],
  );
  cases(
    ({ rules, x }) => rules.restartNumbering(x, 3),
    [
      [
        "a new start takes the later numbered items",
        ["a1. p", "a2. X", "a2~ q", "a3. r"],
        ["a1. p", "b3. X", "a2~ q", "b4. r"],
      ],
    ],
  );
  cases(
    ({ rules, x }) => rules.continueNumbering(x),
    [
      [
        "continuing joins the earlier group",
        ["a1. p", "a2. q", "gap", "b1. X", "b2. r"],
        ["a1. p", "a2. q", "gap", "a3. X", "a4. r"],
      ],
      ["continuing stops at a higher item", ["  a1. p", "b1. q", "  c1. X"], ["  a1. p", "b1. q", "  c1. X"]],
    ],
  );
});

describe("indenting", () => {
  cases(
    ({ rules, x }) => rules.indent(x),
    [
      ["starts a group and closes the gap", ["a1. p", "a2. X", "a3. q"], ["a1. p", "  b1. X", "a2. q"]],
      ["joins the deeper item before it", ["a1. p", "  b1. q", "a2. X"], ["a1. p", "  b1. q", "  b2. X"]],
      ["joins its former children", ["a1. p", "a2. X", "  b1. q"], ["a1. p", "  b1. X", "  b2. q"]],
      ["does not join bullets", ["a1. p", "  b1- q", "a2. X"], ["a1. p", "  b1- q", "  c1. X"]],
      ["the first item leaves a list from 1", ["a1. X", "a2. p"], ["  a1. X", "b1. p"]],
    ],
  );
  cases(
    ({ rules, x }) => rules.indent(x),
    [
      [
        "a strict list takes the subtree along",
        ["a1. p", "  b1- q", "a2. X", "  c1. r", "    d1. s", "a3. t"],
        ["a1. p", "  b1- q", "  b2- X", "    c1. r", "      d1. s", "a2. t"],
      ],
    ],
    true,
  );

  test.each([
    { lines: [`${"  ".repeat(7)}a1. X`], strict: false, allowed: false },
    { lines: ["a1. X"], strict: false, allowed: true },
    { lines: ["a1. X"], strict: true, allowed: false },
    { lines: ["a1. p", "a2. X", `${"  ".repeat(7)}b1. q`], strict: true, allowed: false },
  ])("is allowed for $lines, strict $strict: $allowed", ({ lines, strict, allowed }) => {
    const { rules, x } = outline(lines, strict);
    expect(rules.canIndent(x)).toBe(allowed);
  });
});

describe("outdenting", () => {
  cases(
    ({ rules, x }) => rules.outdent(x),
    [
      ["follows the parent", ["a1. p", "  b1. q", "  b2. X", "a2. r"], ["a1. p", "  b1. q", "a2. X", "a3. r"]],
      ["the first child leaves the others from 1", ["a1. p", "  b1. X", "  b2. q"], ["a1. p", "a2. X", "  b1. q"]],
      ["joins a later item when none is before", ["gap", "  a1. X", "b1. p"], ["gap", "a1. X", "a2. p"]],
      ["does not reach over a paragraph", ["a1. p", "gap", "  b1. X"], ["a1. p", "gap", "b1. X"]],
      [
        "does not join another branch",
        ["a1. p", "    b1. X", "a2. q", "  c1. r"],
        ["a1. p", "  b1. X", "a2. q", "  c1. r"],
      ],
      ["a heading finds its like over paragraphs", ["a1. ##p", "gap", "  b1. ##X"], ["a1. ##p", "gap", "a2. ##X"]],
    ],
  );
  cases(
    ({ rules, x }) => rules.outdent(x),
    [
      [
        "a strict list takes the later brothers along",
        ["a1. p", "  b1- q", "  b2- X", "    c1. r", "  b3- s", "a2. t"],
        ["a1. p", "  b1- q", "a2. X", "  c1. r", "a3. s", "a4. t"],
      ],
    ],
    true,
  );
});

describe("the children of a deleted item", () => {
  const remove = ({ rules, lines, x }: ReturnType<typeof outline>) => {
    const orphans = rules.getAllChildren(x);
    lines.splice(lines.indexOf(x), 1);
    rules.adoptOrphans(orphans);
  };
  cases(remove, [
    ["go to the item before", ["a1. p", "a2. X", "  b1. q"], ["a1. p", "  b1. q"]],
    ["join its children", ["a1. p", "  b1. q", "a2. X", "  c1. r"], ["a1. p", "  b1. q", "  b2. r"]],
    [
      "join them past deeper items",
      ["a1. p", "  b1. q", "    c1. r", "a2. X", "  d1. s"],
      ["a1. p", "  b1. q", "    c1. r", "  b2. s"],
    ],
    ["keep their level without a parent", ["gap", "a1. X", "  b1. p"], ["gap", "  a1. p"]],
  ]);
  cases(
    remove,
    [["move up in a strict list", ["gap", "a1. X", "  b1. p", "    c1. q"], ["gap", "a1. p", "  b1. q"]]],
    true,
  );
});

test.each([
  { lines: ["a1. p", "gap", "b1. X"], can: true },
  { lines: ["a1. p", "gap", "b2. X"], can: false },
  { lines: ["  a1. p", "b1. q", "  c1. X"], can: false },
  { lines: ["a1- p", "b1. X"], can: false },
])("numbering can continue in $lines: $can", ({ lines, can }) => {
  const { rules, x } = outline(lines);
  expect(rules.canContinue(x)).toBe(can);
});

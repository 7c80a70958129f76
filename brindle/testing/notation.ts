// Documents as lines of text, one for each block, with the selection marked in them:
//   ‸ the caret          «…» a selection, which may span lines
//   "  " a list level    "> " quote    "- ", "3. ", "[ ] ", "[x] " list items    "## " heading
//   **bold** __italic__ ++underline++ ~~strike~~ `code` [text](address)
//   ⟦br⟧ an inline box   <embed:hr>, <table> a block without text
// A backslash makes the next character plain text.
import { type DocBlock, genId, type TextAttributes, type TextOp } from "../../commons/index.ts";

/** Selection marks by offset. */
export type Marks = { offset: number; mark: string }[];

/**
 * Key order sets the nesting that `printRun` writes: the bold sign is outermost and the code sign
 * innermost.
 */
const STYLE_SIGNS = {
  "style-bold": "**",
  "style-italic": "__",
  "style-underline": "++",
  "style-strikethrough": "~~",
  "style-code": "`",
};
/**
 * Each part is optional, so plain text matches with an empty prefix. Leading spaces count as
 * indent only when a bullet follows; otherwise they stay in the text.
 */
const PREFIX = /^(?<quote>> )?(?:(?<indent>(?: {2})*)(?<bullet>- |\d+\. |\[[ x]\] ))?(?<heading>#{1,8} )?/;
/**
 * Alternatives are tried in order, so an escape wins over the sign it hides, and the last one
 * takes a whole code point, such as an emoji, as plain text. An opening bracket looks ahead for
 * its address because the link must be active before its text is read.
 */
const TOKEN =
  /\\(?<escaped>.)|(?<mark>[‸«»])|⟦(?<box>[\w-]+)⟧|\[(?=[^[]*?\]\((?<link>.*?)\))|\]\(.*?\)|\*\*|__|\+\+|~~|[^]/gu;

function parseText(source: string): { text: TextOp[]; marks: Marks } {
  const text: TextOp[] = [];
  const marks: Marks = [];
  const active: TextAttributes = {};
  let offset = 0;
  // Offsets count UTF-16 units, and a box counts as one. Attributes are copied into a new run
  // because `active` goes on changing while later tokens are read.
  const add = (insert: string, attributes: TextAttributes) => {
    const last = text.at(-1);
    offset += insert.length;
    if (last && JSON.stringify(last.attributes ?? {}) === JSON.stringify(attributes)) last.insert += insert;
    else text.push(Object.keys(attributes).length > 0 ? { insert, attributes: { ...attributes } } : { insert });
  };
  for (const { 0: token, groups = {} } of source.matchAll(TOKEN)) {
    // A sign switches its style on, and the next one switches it off. An escaped sign still has
    // its backslash in `token`, so it matches no style and is added as text.
    const style = Object.entries(STYLE_SIGNS).find(([, sign]) => sign === token)?.[0];
    if (groups.mark) marks.push({ offset, mark: groups.mark });
    else if (groups.box) add(" ", { box: true, id: genId(), type: groups.box, created: 0 });
    else if (groups.link) active.link = groups.link;
    else if (token.startsWith("](") && active.link) delete active.link;
    else if (!style) add(groups.escaped ?? token, active);
    else if (active[style]) delete active[style];
    else active[style] = true;
  }
  return { text, marks };
}

/** List items of one kind and level share a group until something less indented comes between them. */
export function parseLines(lines: readonly (string | DocBlock)[]): { block: DocBlock; marks: Marks }[] {
  const lists: { kind: string; groupId: string; count: number }[] = [];
  return lines.map((line) => {
    if (typeof line !== "string") return { block: line, marks: [] };
    const embed = /^([‸«»]?)<embed:([\w-]+)>([‸«»]?)$/.exec(line);
    const { 0: prefix = "", groups: { quote, indent = "", bullet, heading } = {} } = PREFIX.exec(line) ?? {};
    const level = bullet ? indent.length / 2 + 1 : 0;
    // Drops the lists deeper than this line; a line without a bullet has level 0 and closes them
    // all. After "- a", "  - b", "- c", item c finds the level 1 list still open and gets its
    // group with start 2, while a later "  - d" begins a new group.
    lists.length = level;
    if (embed) {
      const block = { id: genId(), type: "embed", embedType: embed[2], embedData: {}, align: "center", quoted: false };
      // The index in the pair doubles as the offset: 0 before the embed, 1 after it.
      const marks = [embed[1], embed[3]].flatMap((mark, offset) => (mark ? { offset, mark } : []));
      return { block: block as DocBlock, marks };
    }

    const { text, marks } = parseText(line.slice(prefix.length));
    const block: DocBlock = { id: genId(), type: "text", text, quoted: Boolean(quote) };
    if (heading) block.heading = heading.length - 1;
    if (bullet) {
      // A dash or a checkbox gives NaN, so the kind is then the first character, and checked and
      // unchecked items share a list.
      const number = Number.parseInt(bullet, 10);
      const kind = number ? "numbers" : bullet.charAt(0);
      const open = lists[level - 1];
      const { groupId, count } = open?.kind === kind ? open : { groupId: genId(), count: 0 };
      // A written number wins over the running count: "1. " then "5. " stay in one group with
      // starts 1 and 5.
      const start = number || count + 1;
      lists[level - 1] = { kind, groupId, count: start };
      Object.assign(block, { type: "list", level, ordered: number > 0, start, groupId });
      if (bullet.startsWith("[")) block.checkbox = bullet === "[x] " ? "checked" : "unchecked";
    }
    return { block, marks };
  });
}

function printRun({ attributes = {} }: TextOp, inner: string): string {
  const signs = Object.entries(STYLE_SIGNS).flatMap(([style, sign]) => (attributes[style] ? sign : []));
  const styled = signs.join("") + inner + signs.toReversed().join("");
  return attributes.link ? `[${styled}](${attributes.link as string})` : styled;
}

/** A mark on the edge of a run is printed outside it. */
function printText(text: readonly TextOp[], marks: Marks): string {
  const marksAt = (offset: number) => marks.flatMap((each) => (each.offset === offset ? each.mark : [])).join("");
  let printed = marksAt(0);
  let offset = 0;
  for (const run of text) {
    const isMarkup = (at: number) => /^(\*\*|__|\+\+|~~|`|\\|\]\()/.test(run.insert.slice(at));
    // Splitting by UTF-16 unit keeps `at` in step with the offsets. The mark at a run's start is
    // skipped because it is already printed: with plain "ab" before bold "cd", a caret at 2 lands
    // before the bold sign.
    const units = run.insert
      .split("")
      .map((unit, at) => (at ? marksAt(offset + at) : "") + (isMarkup(at) ? "\\" : "") + unit);
    offset += run.insert.length;
    printed += run.attributes?.box ? `⟦${run.attributes.type as string}⟧` : printRun(run, units.join(""));
    printed += marksAt(offset);
  }
  return printed;
}

function printBullet(block: DocBlock): string {
  if (block.type !== "list") return "";
  const indent = "  ".repeat(Number(block.level ?? 1) - 1);
  if (block.checkbox) return indent + (block.checkbox === "checked" ? "[x] " : "[ ] ");
  return indent + (block.ordered ? `${Number(block.start ?? 1)}. ` : "- ");
}

export function printLine(block: DocBlock, marks: Marks = []): string {
  if (block.children || !block.text) {
    const name = block.type === "embed" ? `embed:${block.embedType as string}` : block.type;
    const [before, after] = [true, false].map((atStart) => marks.filter(({ offset }) => (offset === 0) === atStart));
    return `${before?.map(({ mark }) => mark).join("")}<${name}>${after?.map(({ mark }) => mark).join("")}`;
  }
  const prefix =
    (block.quoted ? "> " : "") + printBullet(block) + (block.heading ? `${"#".repeat(block.heading)} ` : "");
  const text = printText(block.text, marks);
  // Text that itself begins like a prefix gets a backslash so that `parseLines` reads it back as
  // text: "# 5" is printed as "\# 5".
  return prefix + (PREFIX.exec(text)?.[0] ? "\\" : "") + text;
}

import { expect, test } from "vitest";
import { outline } from "../testing/outline.ts";
import { html2Doc } from "./html2Doc.ts";

const sources = import.meta.glob<string>("./clipboards/*.html", { query: "?raw", import: "default", eager: true });

/** What other programs put on the clipboard, and what somebody who saw it there expects to get. */
test.each<[string, string[]]>([
  ["word-bullets", ["L1:• Fruit", "L2:• Apples", "L3:• Green ones", "L1:• Bread"]],
  ["word-numbers", ["L1:1 One", "L2:1 Inner", "L2:2 Next", "L3:1 Deep", "L1:2 Two", "L2:1 Inner again"]],
  ["word-goes-on", ["L1:1 One", "L1:2 Two", "A remark", "L1:3 Three"]],
  ["word-from-five", ["L1:5 Five", "L1:6 Six"]],
  ["word-two-lists", ["L1:1 One", "L1:2 Two", "L1:1 Uno", "L1:2 Dos"]],
  ["word-mixed", ["L1:1 ‹bold|Pack›", "L2:• Socks", "L2:• Hat", "L1:2 Leave"]],
  ["word-headings", ["h1 L1:1 Scope", "All of it.", "h2 Not numbered"]],
  [
    "word-text",
    [
      "10‹super|2› is ‹bold|one ›‹bold,italic|hundred›, and H‹sub|2›O ‹underline|is› ‹https://example.com/water|water›.",
      "‹strikethrough|Old›",
    ],
  ],
  ["word-words", ["in the ‹bold|old town›"]],
  ["word-picture", ["A map:", "image file:///C:/Users/me/AppData/Local/Temp/msohtmlclip1/01/clip_image002.png,80,40"]],
  ["word-table", ["table(2) Bring ¦ L1:• Map¶L1:• Lamp"]],
  ["word-through-browser", ["L1:• Tea", "L2:1 Green"]],
  ["mail-word-list", ["Hello,", "L1:• First", "L2:• Inner", "L1:• Second"]],
  ["excel-cells", ["table(2) Day ¦ Sum ¦ 1/2/2026 ¦ 3.5"]],
  [
    "online-word-lists",
    [
      "L1:• ‹bold|Fruit›",
      "L2:• Apples",
      "L2:• Pears",
      "L1:• Bread",
      "L1:1 Wash",
      "L1:2 Peel",
      "L2:1 Slowly",
      "L1:3 Eat",
    ],
  ],
  ["online-word-text", ["h2 Terms", "‹bold|Pay› in ‹italic|ten› ‹underline|days›‹super|1›"]],
  [
    "online-docs-lists",
    ["L1:• ‹bold|Fruit›", "L2:• Apples", "L3:• Green", "L1:• Bread", "L1:1 Wash", "L2:1 Slowly", "L1:2 Peel"],
  ],
  [
    "online-docs-text",
    [
      "h2 Title",
      "plain ‹bold|bold› ‹bold,italic|both› ‹underline|lined› ‹strikethrough|old› 10‹super|2› H‹sub|2›O",
      "",
      "End",
    ],
  ],
  ["online-docs-checklist", ["L1:checked Done", "L1:unchecked To do"]],
  ["online-sheet", ["table(2) Day ¦ Note ¦ 1 ¦ two⏎lines"]],
  ["calc-cells", ["table(2) Day ¦ Sum ¦ Monday ¦ 3"]],
  [
    "writer-document",
    [
      "h1 First chapter",
      "L1:1 one",
      "L2:1 inner a",
      "L3:1 deep i",
      "L2:2 inner b",
      "L1:2 two",
      "Between",
      "L1:3 three goes on",
      "h2 Restart",
      "L1:1 eins",
      "L1:2 zwei",
      "L1:1 uno",
      "L1:2 dos",
      "L2:1 dos.uno",
      "L1:5 fifth",
      "L1:6 sixth",
      "L1:• dot",
      "L2:• ring",
      "L3:• square",
      "L1:• dot",
      "Energy joules, H‹sub|2›O and 10‹super|2›‹#sdfootnote1sym,super|1›",
      "‹bold|bold› ‹italic|italic› ‹underline|under› ‹strikethrough|struck›",
      "table(2) a ¦ b",
      "“引号”和——中文",
      "‹#sdfootnote1anc|1›The source",
    ],
  ],
  [
    "code-host-readme",
    [
      "h2 Install",
      "L1:1 Get the sources:",
      "code(bash) git clone x¶\tcd x",
      "L1:2 Run ‹code|make›, with ‹code,https://example.com/gcc|gcc›.",
      "L2:• ‹code|-j8› is faster",
      "L2:• ‹code|-k›",
      "L1:3 Done",
    ],
  ],
  ["code-host-tasks", ["L1:checked Design", "L2:unchecked Review ‹strikethrough|today›", "L1:unchecked Ship"]],
  [
    "question-site",
    ["Use Ctrl+‹code|C›, or ‹code,italic|kill›:", "code(Plain Text) def f():¶    pass", "Then ‹code|f()›."],
  ],
  ["code-editor", ["if (a_b) {", "    f(*p);", "\t\tg();\t// so", "}"]],
  ["chat-list", ["Plan ‹bold|B›:", "L1:1 Wake", "L1:2 Eat", "L2:• Eggs ‹code|x2›", "L1:3 Go"]],
  [
    "chat-assistant",
    [
      "Two ways:",
      "L1:2 ‹bold|Buy it.› Costs more.",
      "But it lasts.",
      "L2:• New",
      "L2:• Used",
      "L1:3 ‹bold|Build it.›",
      "hr",
      "Press ‹code|CtrlC›.",
    ],
  ],
  [
    "encyclopedia",
    [
      "Water is H‹sub|2›O.‹https://example.org/#cite_note-1,super|[1]› Light runs 3×10‹super|8› m/s.",
      "L1:• States",
      "L2:• Ice",
      "L2:• Steam",
      "L1:• Uses",
    ],
  ],
  ["browser-selection", ["He said\u00a0‹bold|no›\u00a0and left."]],
  ["mail", ["Dear Ann,", "", "see ‹underline|you›", "Tom", "quote When?"]],
  ["mail-with-breaks", ["Dear Ann,", "the train leaves at ‹bold|9:40›", "Bring the tickets⏎and some water.", "Tom"]],
  [
    "manual-page",
    ["h2 ‹#SYNOPSIS|SYNOPSIS›", "code(Plain Text)        cut OPTION... [FILE]...¶¶       Prints int *p, see paste(1)."],
  ],
  [
    "chat-assistant-code",
    ["L1:1 Write the script:", 'code(Plain Text) for f in *; do¶  echo "$f"¶done', "L1:2 Run it: ‹code|sh run.sh›"],
  ],
  ["online-docs-page", ["L1:• Fruit", "L2:• Apples", "L2:• Pears", "L1:• Bread"]],
  ["tablet-notes", ["‹bold|Trip›", "L1:• Tent", "L2:• Pegs", "L1:• Stove"]],
  ["team-wiki", ["L1:• Goals", "L2:4 Fourth", "L2:5 Fifth", "with more", "L1:1 One", "L1:1 Uno"]],
  ["saved-page", ["‹#content|Skip to content›", "L1:7 seven", "L1:8 eight"]],
])("%s", (name, blocks) => {
  expect(outline(html2Doc(sources[`./clipboards/${name}.html`], { convertList: true }))).toEqual(blocks);
});

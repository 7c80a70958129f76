import { describe, expect, test } from "vitest";
import { measureGrowth } from "../../base/testing/measureGrowth.ts";
import { ordinaryNoteStyles } from "../notePage/noteStyles.ts";
import { mergeTexts } from "./mergeTexts.ts";

test.each([
  ["other lines", "a\nb", "a one\nb", "a\nb two", "a one\nb two"],
  ["the end of one line", "Call Ann", "Call Ann at noon", "Call Ann tomorrow", "Call Ann at noon tomorrow"],
  ["new lines at one place", "Buy\n", "Buy\nLunch 25\n", "Buy\nLunch 30\n", "Buy\nLunch 25\nLunch 30\n"],
  [
    "a line that both set apart",
    "# A\nBuy\n\nC",
    "# A\n\nBuy one\n\nC",
    "# A\n\nBuy two\n\nC",
    "# A\n\nBuy one two\n\nC",
  ],
  [
    "a Chinese item that one moves and the other changes",
    "- 买牛奶\n- 写报告\n- 打电话",
    "- 写报告\n- 打电话\n- 买牛奶",
    "- 买两瓶牛奶\n- 写报告\n- 打电话",
    "- 写报告\n- 打电话\n- 买两瓶牛奶",
  ],
  ["a blank at the end of one line", "Buy", "Buy ", "Buy milk", "Buy milk"],
  [
    "the same day, below the same headings",
    "Diary",
    "Diary\n\n## Monday\n\n- call Ann\n\n### Notes\n\nIt rained.",
    "Diary\n\n## Monday\n\n- buy tea\n\n### Notes\n\nIt was cold.",
    "Diary\n\n## Monday\n\n- call Ann\n\n- buy tea\n\n### Notes\n\nIt rained.\n\nIt was cold.",
  ],
  [
    "code at one place",
    "x",
    "x\n\n```js\na();\nb();\n```",
    "x\n\n```js\nc();\nb();\n```",
    "x\n\n```js\na();\nb();\n```\n\n```js\nc();\nb();\n```",
  ],
  ["new items in the middle", "Buy\n\nEnd", "Buy\n25\n\nEnd", "Buy\n30\n\nEnd", "Buy\n25\n30\n\nEnd"],
  [
    "a picture at one place of a Markdown note",
    "Buy",
    "Buy\n\n![](index_files/1.png)",
    "Buy\n\n![](index_files/2.png)",
    "Buy\n\n![](index_files/1.png)\n\n![](index_files/2.png)",
  ],
  [
    "a file at one place of a Markdown note",
    "Buy",
    "Buy\n\n[a.pdf](index_files/1.pdf)",
    "Buy\n\n[b.pdf](index_files/2.pdf)",
    "Buy\n\n[a.pdf](index_files/1.pdf)\n\n[b.pdf](index_files/2.pdf)",
  ],
  ["one number", "Buy\n5", "Buy\n6", "Buy\n7", "Buy\n6 7"],
  ["the same", "teh cat", "the cat", "the cat", "the cat"],
  ["a text whose origin nobody knows", undefined, "a\nb\nc\nd", "a\nc\nd\ne", "a\nb\nc\nd\ne"],
  ["lines whose origin nobody knows", undefined, "buy red apples\nx", "buy apples now\nx", "buy red apples now\nx"],
  [
    "a letter of which a word was corrected, and nobody knows the origin",
    undefined,
    "<p>Dear Ann,<br>we meet at three.<br>Bring the keys.</p>",
    "<p>Dear Ann,<br>we meet at four.<br>Bring the keys.</p>",
    "<p>Dear Ann,<br>we meet at three.<br>we meet at four.<br>Bring the keys.</p>",
  ],
  [
    "items that end with a line break, whose origin nobody knows",
    undefined,
    "<ul><li>call the bank<br></li><li>tea<br></li></ul>",
    "<ul><li>call the roofer<br></li><li>tea<br></li></ul>",
    "<ul><li>call the bank<br></li><li>call the roofer<br></li><li>tea<br></li></ul>",
  ],
  [
    "a sentence behind one that the other has deleted",
    "The cat sleeps. The dog barks.",
    "The dog barks.",
    "**The cat** sleeps. The dog barks.",
    "**The** dog barks.",
  ],
  [
    "a line with words of two others, whose origin nobody knows",
    undefined,
    "Monday 8 to 10 cellar\nTuesday 10 to 12 roof",
    "Monday 8 to 12 roof",
    "Monday 8 to 10 cellar\nTuesday 10 to 12 roof\nMonday 8 to 12 roof",
  ],
  [
    "a line below an alike one that both delete",
    "- a\n- call the plumber\n- call the bank\n- b",
    "- a\n- call the bank\n- b\n- c",
    "- a\n- call the bank, done\n- b",
    "- a\n- call the bank, done\n- b\n- c",
  ],
  [
    "a line below an alike one that is deleted, with a new one between them",
    "- Call Ann about the car\n- Call the plumber about the car\n- b",
    "- Call Ann about the car\n- Call the plumber about the roof\n- Call the plumber about the car\n- b",
    "- Call the plumber about the car, done\n- b",
    "- Call the plumber about the roof\n- Call the plumber about the car, done\n- b",
  ],
  [
    "lines that are merely alike, whose origin nobody knows",
    undefined,
    "Log\nMonday: sleep 7 h, mood good",
    "Log\nTuesday: sleep 6 h, mood tired",
    "Log\nMonday: sleep 7 h, mood good\nTuesday: sleep 6 h, mood tired",
  ],
  [
    "a line that the other has deleted",
    "one\ntwo words\nthree",
    "one\nthree",
    "one\ntwo more words\nthree",
    "one\ntwo more words\nthree",
  ],
  [
    "one paragraph of a section that the other has deleted",
    "A\n\none\n\ntwo\n\nB",
    "A\n\nB",
    "A\n\none\n\ntwo more\n\nB",
    "A\n\ntwo more\n\nB",
  ],
  [
    "a line that the other has moved",
    "- milk\n- eggs\n- bread",
    "- bread\n- milk\n- eggs",
    "- milk\n- eggs\n- bread and butter",
    "- bread and butter\n- milk\n- eggs",
  ],
  ["a line that the other has split", "one two three", "one\ntwo three", "one two three four", "one\ntwo three four"],
  ["two lines that the other has joined", "one\ntwo", "one two", "one\ntwo three", "one two three"],
  [
    "words of one line, with a word of both",
    "buy",
    "buy a red apple",
    "buy a green apple",
    "buy a red apple a green apple",
  ],
  ["one place, where one text is a part of the other", "Task", "Task done", "Task not done", "Task done not done"],
  [
    "a text that has come from here before",
    "a",
    "a\n\nmy long new wor\n\ntheirs",
    "a\n\nmy long new word",
    "a\n\nmy long new word\n\ntheirs",
  ],
  [
    "a ticked item below a new one",
    "- [ ] milk\n- [ ] red apples",
    "- [ ] milk\n- [ ] butter\n- [ ] red apples",
    "- [ ] milk\n- [x] red apples",
    "- [ ] milk\n- [ ] butter\n- [x] red apples",
  ],
  ["items of a numbered list", "1. a\n2. b", "1. a\n2. b\n3. c", "1. a\n2. d\n3. b", "1. a\n2. d\n3. b\n3. c"],
  [
    "an item that both delete",
    "- [ ] a\n- [ ] b\n- [ ] c",
    "- [ ] a\n- [ ] c",
    "- [ ] a\n- [ ] c!",
    "- [ ] a\n- [ ] c!",
  ],
  [
    "an item that one ticks and the other deletes",
    "- [ ] a\n- [ ] b",
    "- [ ] a",
    "- [ ] a\n- [x] b",
    "- [ ] a\n- [x] b",
  ],
  ["an item that one ticks and the other indents", "- a\n- [ ] b", "- a\n  - [ ] b", "- a\n- [x] b", "- a\n  - [x] b"],
  ["quoted items", "> 1. a\n> 2. b", "> 1. a\n> 2. c\n> 3. b", "> 1. a\n> 2. b d", "> 1. a\n> 2. c\n> 3. b d"],
  ["a list of which they delete two neighbours", "- a\n- b\n- c\n- d", "- a\n- c\n- d", "- a\n- b\n- d", "- a\n- d"],
  ["an item with more blanks", "*   tea", "*   tea one", "*   tea two", "*   tea one two"],
  [
    "an indented list below a line that the other has deleted",
    "  Do\n  Steps\n  1. a",
    "  Do\n  1. a",
    "  Do\n  Steps\n  1. new\n  2. a",
    "  Do\n  1. new\n  2. a",
  ],
  [
    "items at one place, above one that is written anew",
    "- a\n- b",
    "- a\n- red apples\n- b",
    "- a\n- milk\n- c",
    "- a\n- red apples\n- milk\n- c",
  ],
  ["an item that both have added", "- a", "- a\n- milk", "- a\n- milk\n- eggs", "- a\n- milk\n- eggs"],
  ["items of which one begins like the other", "- a", "- a\n- tea", "- a\n- teapot", "- a\n- tea\n- teapot"],
  [
    "items that are alike, above one that both have added",
    "- a",
    "- a\n- Call Tom about the car\n- Call Ann about the car",
    "- a\n- Call Tom about the roof\n- Call Ann about the car",
    "- a\n- Call Tom about the car\n- Call Tom about the roof\n- Call Ann about the car",
  ],
  ["a list whose origin nobody knows", undefined, "- [ ] a\n- [x] b\n- c", "- [x] a\n- [ ] b", "- [x] a\n- [x] b\n- c"],
  ["a line that the other has set apart", "a\nb", "a\n\nb", "a\nnew b", "a\n\nnew b"],
  ["an empty list item", "- a\n- ", "- a\n- milk", "- a\n- eggs", "- a\n- milk\n- eggs"],
  ["the end of a line, going on in the next", "Buy", "Buy milk\nCall Ann", "Buy eggs", "Buy milk eggs\nCall Ann"],
  [
    "a line that the other has split before a word",
    "one two three",
    "one\ntwo three",
    "one deux three",
    "one\ndeux three",
  ],
  ["a corrected word", "teh cat sat", "the cat sat", "the dog sat", "the dog sat"],
  ["a time", "at 12:30", "at 12:45", "at 13:30", "at 12:45 13:30"],
  [
    "the cells of a table",
    "| a | b |\n|---|---|\n| 1 | 2 |",
    "| a | b | c |\n|---|---|---|\n| 1 | 2 | 3 |",
    "| a | b |\n|---|---|\n| 1 | 8 |",
    "| a | b | c |\n|---|---|---|\n| 1 | 8 | 3 |",
  ],
  [
    "the columns of a table",
    "| a | b | c |\n|---|---|---|\n| 1 | 2 | 3 |",
    "| a | b | c | d |\n|---|---|---|---|\n| 1 | 2 | 3 | 4 |",
    "| a | c |\n|---|---|\n| 1 | 3 |\n| 5 | |",
    "| a | c | d |\n|---|---|---|\n| 1 | 3 | 4 |\n| 5 | | |",
  ],
  [
    "a quoted table, to which both have added a row",
    "> a | b\n> --|--\n> 1 | 2",
    "> a | b\n> --|--\n> 1 | 2\n> 3 | 4",
    "> a | b\n> --|--\n> 1 | 2\n> 3 | 4\n> 5 | 6",
    "> a | b\n> --|--\n> 1 | 2\n> 3 | 4\n> 5 | 6",
  ],
  [
    "a table that the other has sorted",
    "| a | b |\n|---|---|\n| z | 1 |\n| y | 2 |\n| x | 3 |",
    "| a | b |\n|---|---|\n| x | 3 |\n| y | 2 |\n| z | 1 |",
    "| a | b |\n|---|---|\n| z | 1 |\n| y | 25 |\n| x | 3 |",
    "| a | b |\n|---|---|\n| x | 3 |\n| y | 25 |\n| z | 1 |",
  ],
  [
    "a Chinese table where one replaces a row in which the other writes",
    "| a | b |\n|---|---|\n| 张三 | 写报告 |\n| 王五 | 开会 |",
    "| a | b |\n|---|---|\n| 王五 | 开会 |\n| 李四 | 写代码 |",
    "| a | b |\n|---|---|\n| 张三 | 写完报告 |\n| 王五 | 开会 |",
    "| a | b |\n|---|---|\n| 张三 | 写完报告 |\n| 王五 | 开会 |\n| 李四 | 写代码 |",
  ],
  [
    "a table that the other has cut",
    "| a | b |\n|---|---|\n| 1 | 2 |\n| 3 | 4 |\n| 5 | 6 |",
    "| a | b |\n|---|---|\n| 1 | 2 |\nnew\n| 3 | 4 |\n| 5 | 6 |",
    "| a | b |\n|---|---|\n| 1 | 2 |\n| 3 | 4 more |\n| 5 | 6 |",
    "| a | b |\n|---|---|\n| 1 | 2 |\nnew\n| 3 | 4 more |\n| 5 | 6 |",
  ],
  [
    "a table that the other has deleted",
    "x\n\n| a | b |\n|---|---|\n| 1 | 2 |",
    "x",
    "x\n\n| a | b |\n|---|---|\n| 1 | 3 |",
    "x\n\n| a | b |\n|---|---|\n| 1 | 3 |",
  ],
  [
    "a table whose origin nobody knows",
    undefined,
    "| a | b | c |\n|---|---|---|\n| 1 | 2 | 3 |",
    "| a | b |\n|---|:-:|\n| 1 | 2 |\n| 4 | 5 |",
    "| a | b | c |\n|---|:-:|---|\n| 1 | 2 | 3 |\n| 4 | 5 | |",
  ],
  [
    "a table with rows that are merely alike, whose origin nobody knows",
    undefined,
    "| day | hours |\n|---|---|\n| Monday | 7 h |",
    "| day | hours |\n|---|---|\n| Tuesday | 7 h |",
    "| day | hours |\n|---|---|\n| Monday | 7 h |\n| Tuesday | 7 h |",
  ],
  [
    "a table with a row that is too long, whose origin nobody knows",
    undefined,
    "| a | b |\n|---|---|\n| 1 | 2 | theirs",
    "| a | b |\n|---|---|\n| 1 | 2 |\n| 3 | 4 |",
    "| a | b |\n|---|---|\n| 1 | 2 | theirs\n| 3 | 4 |",
  ],
  [
    "new tables at one place",
    "x",
    "x\n\n| a | b |\n|---|---|\n| 1 | 2 |",
    "x\n\n| c | d |\n|---|---|\n| 3 | 4 |",
    "x\n\n| a | b |\n|---|---|\n| 1 | 2 |\n\n| c | d |\n|---|---|\n| 3 | 4 |",
  ],
  [
    "a table of a letter, of which one has exchanged two cells",
    "<table><tr><td>Monday</td><td>water the plants</td><td>Ann</td></tr><tr><td>Tuesday</td><td>buy milk</td><td>Tom</td></tr></table>",
    "<table><tr><td>Monday</td><td>buy milk</td><td>Ann</td></tr><tr><td>Tuesday</td><td>water the plants</td><td>Tom</td></tr></table>",
    "<table><tr><td>Monday</td><td>water the plants</td><td>Ann</td></tr><tr><td>Tuesday</td><td>buy milk</td><td>Ben</td></tr></table>",
    "<table><tr><td>Monday</td><td>buy milk</td><td>Ann</td></tr><tr><td>Tuesday</td><td>water the plants</td><td>Ben</td></tr></table>",
  ],
  [
    "a table of a letter, in which one changes a price and the other all",
    "<table><tr><td>1</td><td>nails</td><td>3.2</td></tr><tr><td>2</td><td>saw</td><td>18</td></tr></table>",
    "<table><tr><td>1</td><td>nails</td><td>3.5</td></tr><tr><td>2</td><td>saw</td><td>19</td></tr></table>",
    "<table><tr><td>1</td><td>nails</td><td>4</td></tr><tr><td>2</td><td>saw</td><td>18</td></tr></table>",
    "<table><tr><td>1</td><td>nails</td><td>3.5</td></tr><tr><td>1</td><td>nails</td><td>4</td></tr><tr><td>2</td><td>saw</td><td>19</td></tr></table>",
  ],
  [
    "an item in whose place the other has written two",
    "- tea\n- buy milk\n- rice",
    "- tea\n- pay the rent\n- feed the cat\n- rice",
    "- tea\n- **buy** milk\n- rice",
    "- tea\n- pay the rent\n- feed the cat\n- **buy** milk\n- rice",
  ],
  [
    "a table of a letter, to which both have added a row for the same day",
    "<table><tr><td>Monday</td><td>roof</td></tr></table>",
    "<table><tr><td>Monday</td><td>roof</td></tr><tr><td>Tuesday</td><td>roof</td></tr></table>",
    "<table><tr><td>Monday</td><td>roof</td></tr><tr><td>Tuesday</td><td>cellar</td></tr></table>",
    "<table><tr><td>Monday</td><td>roof</td></tr><tr><td>Tuesday</td><td>roof</td></tr><tr><td>Tuesday</td><td>cellar</td></tr></table>",
  ],
  [
    "a numbered list",
    "1. a\n2. b\n3. c",
    "1. a\n2. new\n3. b\n4. c",
    "1. a\n2. b\n3. c\n\nEnd",
    "1. a\n2. new\n3. b\n4. c\n\nEnd",
  ],
  [
    "indented code",
    "```\nif a:\n    b\n```",
    "```\nif a:\n    x\n    b\n```",
    "```\nif a:\n    b + c\n```",
    "```\nif a:\n    x\n    b + c\n```",
  ],
  ["text without spaces", "我喜欢苹果", "我喜欢红苹果", "我喜欢苹果派", "我喜欢红苹果派"],
  ["bold Markdown", "Call Ann", "**Call Ann**", "Call Ann now", "**Call Ann** now"],
  ["an entity", "a &lt; b", "a &gt; b", "a &lt; b c", "a &gt; b c"],
  ["a bold word", "<p>Call Ann</p>", "<p>Call <b>Ann</b></p>", "<p>Call Ann now</p>", "<p>Call <b>Ann</b> now</p>"],
  [
    "an element that goes on in the next line",
    "<p>(<b>run</b>)\nand see</p>",
    "<p>(<b>run</b><i>)\nand two</i> see</p>",
    "<p>(<b>run it</b>)\nand see</p>",
    "<p>(<b>run it</b><i>)</i>\n<i>and two</i> see</p>",
  ],
  ["a paragraph's first line", "<p>a</p>", "<p>tea<br>a</p>", "<p>milk<br>a</p>", "<p>tea<br>milk<br>a</p>"],
  [
    "the place of one item",
    "- tea\n- call the plumber about the boiler\n- milk",
    "- tea\n- pay the rent\n- milk",
    "- tea\n- call the bank about the invoice\n- milk",
    "- tea\n- pay the rent\n- call the bank about the invoice\n- milk",
  ],
  [
    "the place of all items",
    "<ul><li>tea</li><li>pay the rent</li></ul>",
    "<ul><li>milk</li><li>call the bank</li></ul>",
    "<ul><li>rice</li><li>water the plants</li></ul>",
    "<ul><li>milk</li><li>rice</li><li>call the bank</li><li>water the plants</li></ul>",
  ],
  [
    "the place of a heading",
    "a\n\n# Trip\n\nb",
    "a\n\n# Rome\n\nb",
    "a\n\n# Paris\n\nb",
    "a\n\n# Rome\n\n# Paris\n\nb",
  ],
  ["a price", "Rent\n$850", "Rent\n$870", "Rent\n$900", "Rent\n$870 900"],
  [
    "the place of a letter's first line",
    "<p>Call the plumber about the boiler<br>b</p>",
    "<p>Pay the rent<br>b</p>",
    "<p>Call the bank about the invoice<br>b</p>",
    "<p>Pay the rent<br>Call the bank about the invoice<br>b</p>",
  ],
  [
    "the place of a table's row",
    "<table><tr><td>Monday</td><td>roof</td><td>2 h</td></tr></table>",
    "<table><tr><td>Monday</td><td>cellar</td><td>3 h</td></tr></table>",
    "<table><tr><td>Monday</td><td>garden</td><td>4 h</td></tr></table>",
    "<table><tr><td>Monday</td><td>cellar</td><td>3 h</td></tr><tr><td>Monday</td><td>garden</td><td>4 h</td></tr></table>",
  ],
  [
    "a line of a table's cell",
    "<table><tr><td>milk<br>call the plumber</td><td>Ann</td></tr></table>",
    "<table><tr><td>milk<br>pay the rent</td><td>Ann</td></tr></table>",
    "<table><tr><td>milk<br>ask the bank</td><td>Ann</td></tr></table>",
    "<table><tr><td>milk<br>pay the rent<br>ask the bank</td><td>Ann</td></tr></table>",
  ],
  [
    "a word of a table's cell",
    "<table><tr><td>roof</td><td>We begin on Monday.</td></tr></table>",
    "<table><tr><td>roof</td><td>We begin on Tuesday.</td></tr></table>",
    "<table><tr><td>roof</td><td>We begin on Friday.</td></tr></table>",
    "<table><tr><td>roof</td><td>We begin on Tuesday Friday.</td></tr></table>",
  ],
  [
    "the first word of a letter that stands in a table",
    "<table><tr><td>We paid the rent for the house.</td></tr><tr><td>Ann</td></tr></table>",
    "<table><tr><td>I paid the rent for the house.</td></tr><tr><td>Ann</td></tr></table>",
    "<table><tr><td>Tom paid the rent for the house.</td></tr><tr><td>Ann</td></tr></table>",
    "<table><tr><td>I Tom paid the rent for the house.</td></tr><tr><td>Ann</td></tr></table>",
  ],
  [
    "a line whose errors both have corrected",
    "cal the plumer about the boiler",
    "call the plumber about the boiler",
    "call the plumber about the heating",
    "call the plumber about the heating",
  ],
  [
    "a list that the other has deleted",
    "<p>x</p><ul><li>a</li><li>b</li></ul><p>y</p>",
    "<p>x</p><p>y</p>",
    "<p>x</p><ul><li>a</li><li>b two</li></ul><p>y</p>",
    "<p>x</p><ul><li>b two</li></ul><p>y</p>",
  ],
  [
    "a page, which both have written anew",
    "<p>Go home</p><p>Yours</p>",
    "<html><body><p>Go home</p><p>New</p><p>Yours</p></body></html>",
    "<html><body><p>Go <b>home</b></p><p>Yours two</p></body></html>",
    "<html><body><p>Go <b>home</b></p><p>New</p><p>Yours two</p></body></html>",
  ],
])("what two have written in %s is put together", (_, before, theirs, mine, merged) => {
  expect(mergeTexts(before, theirs, mine)).toBe(merged);
});

describe("of a long paragraph", () => {
  const write = (sentence: string) =>
    `We met the landlord in the old house at the lake, and he showed us the cellar. ${sentence} Tom liked the garden, but Ann thinks that the kitchen is too small for the four of us.`;
  const before = write("The rent is 850 euros.");

  test("all stands once when both write one sentence anew", () => {
    const merged = mergeTexts(before, write("It costs 870 a month."), write("We would pay 900."));
    expect(merged).toBe(write("It costs 870 a month. We would pay 900."));
  });

  test("no sentence comes into the text that the other has written over it", () => {
    const other = "First we drove to the coast and found a small hotel. The room was cheap and clean.";
    const corrected = before.replace("Tom", "Ben");
    expect(mergeTexts(before, other, corrected)).toBe(`${other}\n${corrected}`);
  });
});

test("a line that one moves and changes stands once, also when another has written in it", () => {
  const lines = ["- milk", "- call Bob today", "- rent"];
  const moved = ["- call Bob today at ten", "- milk", "- rent"];
  const written = lines.with(1, "- call Bob today, please");
  const merged = mergeTexts(lines.join("\n"), moved.join("\n"), written.join("\n"));
  expect(merged.match(/call Bob|please/g)).toEqual(["call Bob", "please"]);
});

test.each([
  ["Markdown", (lines: string[]) => lines.join("\n\n")],
  ["HTML", (lines: string[]) => lines.map((line) => `<p>${line}</p>`).join("")],
])("what two add to a diary in %s stays whole, however many words they have in common", (_, write) => {
  const entries = [
    "The car is loud. I have to sell it.",
    "Many questions, and I have to answer them on the way home.",
    "On the way home I met Ann. She has to sell her car.",
    "I met Ann at the lake, and we have to go there again.",
    "晚上和小王一起吃饭，聊了很多工作上的事情。",
    "晚上在家里看书，没有和小王一起吃饭。",
  ];
  const pairs = entries.flatMap((first, index) => entries.slice(index + 1).map((second) => [first, second]));
  for (const theirs of pairs) {
    for (const mine of pairs.filter((pair) => !pair.some((entry) => theirs.includes(entry)))) {
      const merged = mergeTexts(
        write(["Old", "End"]),
        write(["Old", ...theirs, "End"]),
        write(["Old", ...mine, "End!"]),
      );
      expect(merged).toBe(write(["Old", ...theirs, ...mine, "End!"]));
    }
  }
});

describe("of two edits of one", () => {
  type Edit<Model> = (model: Model, who: string) => Model;

  /** The merge has to come to what both edits make one after the other. */
  function expectBoth<Model>(model: Model, edits: Edit<Model>[], write: (model: Model) => string): void {
    const read = (text: string) => text.replace(/ +/g, " ");
    for (const first of edits) {
      for (const second of edits) {
        const [theirs, mine] = [first(model, "theirs"), second(model, "mine")].map(write) as [string, string];
        const merged = mergeTexts(write(model), theirs, mine);
        expect(read(merged), `${theirs}\n\n${mine}`).toBe(read(write(second(first(model, "theirs"), "mine"))));
      }
    }
  }

  test.each(["- ", "* ", "1) ", "> + ", "  - "])("list with the sign %j both stay", (sign) => {
    type Item = { text: string; isDone: boolean };
    const names = ["milk", "red apples", "tea"];
    const editItem = (name: string, edit: (item: Item, who: string) => Item[]): Edit<Item[]> => {
      return (items, who) => items.flatMap((item) => (item.text.includes(name) ? edit(item, who) : item));
    };
    const edits = names.flatMap((name) => [
      editItem(name, (item) => [{ ...item, isDone: true }]),
      editItem(name, (item, who) => [{ ...item, text: `${item.text} ${who}` }]),
      editItem(name, (item, who) => [{ text: `${who} new`, isDone: false }, item]),
    ]);
    const items = names.map((text) => ({ text, isDone: false }));
    expectBoth(items, edits, (all) =>
      all.map(({ text, isDone }) => `${sign}[${isDone ? "x" : " "}] ${text}`).join("\n"),
    );
  });

  test.each(["", "> ", "  "])("table behind %j both stay", (margin) => {
    const rows = [
      ["what", "price", "shop"],
      ["milk", "two", "corner"],
      ["tea", "five", "market"],
    ];
    const edits: Edit<string[][]>[] = ["price", "milk", "market"].flatMap((name) => [
      (grid, who) => grid.map((row) => row.map((cell) => (cell.includes(name) ? `${cell} ${who}` : cell))),
      (grid, who) => {
        const row = grid.findIndex((cells) => cells.some((cell) => cell.includes(name)));
        const cells = (grid[0] ?? []).map(() => "");
        return grid.toSpliced(row || grid.length, 0, cells.with(-1, `${who} row`));
      },
      (grid, who) => {
        const column = Math.max(...grid.map((row) => row.findIndex((cell) => cell.includes(name))));
        return grid.map((row, at) => row.toSpliced(column, 0, at === 0 ? `${who} column` : ""));
      },
    ]);
    const write = ([head = [], ...others]: string[][]) =>
      [head, head.map(() => "---"), ...others].map((row) => `${margin}| ${row.join(" | ")} |`).join("\n");
    expectBoth(rows, edits, write);
  });
});

test("a long page stands once when both have also written all of its tags in another way", () => {
  const write = (tag: string, edit: Record<number, string> = {}) =>
    Array.from({ length: 1200 }, (_, line) => `<${tag}>line ${line}${edit[line] ?? ""}</${tag}>`).join("\n");
  const merged = mergeTexts(write("P"), write("p", { 5: " theirs" }), write("p", { 900: " mine" }));
  expect(merged.match(/line \d+ (?:theirs|mine)/g)).toEqual(["line 5 theirs", "line 900 mine"]);
  expect(merged.match(/line 700\b/g)).toHaveLength(1);
});

test.each(["if a <b and c ", " ", "> ", "|"])(
  "the time for one line of thousands of %j follows its length",
  async (part) => {
    const merge = (text: string) => mergeTexts(text, `x ${text}`, `${text} end`);
    expect(await measureGrowth(merge, part, 20_000)).toBeLessThan(4);
  },
);

test("the first edits of an older page are put together below the styles that both have added", () => {
  const write = (text: string) =>
    `<!DOCTYPE html><html><head>${ordinaryNoteStyles(16)}</head><body class="orv-editor-body"><div>${text}</div></body></html>`;
  const before = "<html><body><div>Apples</div></body></html>";
  expect(mergeTexts(before, write("Apples one"), write("Apples two"))).toBe(write("Apples one two"));
});

describe("of two people's random edits", () => {
  type Line = { word: string; isBold: boolean }[];

  const formats: Record<string, (lines: Line[]) => string> = {
    Markdown: (lines) => lines.map((line) => line.map(({ word }) => word).join(" ")).join("\n\n"),
    HTML: (lines) => {
      const write = (line: Line) => line.map(({ word, isBold }) => (isBold ? `<b>${word}</b>` : word)).join(" ");
      return `<!DOCTYPE html><html><body>${lines.map((line) => `<div>${write(line)}</div>`).join("")}</body></html>`;
    },
  };
  const wordsOf = (text: string): string[] => text.replace(/<[^>]*>/g, " ").match(/\S+/g) ?? [];

  test.each([1, 2, 3, 4, 5, 6, 7, 8])("every word that must stay is there once, seed %i", (seed) => {
    let state = seed * 7919;
    const random = (limit: number) => ((state = (state * 48271) % 2147483647) >> 3) % limit;
    const createWord = (name: string) => ({
      word: name + (["", "_1_", "-a", ".5", "'s", ":30"][random(6)] ?? ""),
      isBold: random(5) === 0,
    });
    const edit = (before: Line[], name: string): Line[] => {
      const lines = before.map((line) => [...line]);
      for (let count = 1 + random(4); count > 0; count--) {
        const index = random(lines.length);
        const line = lines[index] ?? [];
        const place = random(line.length + 1);
        const added = createWord(`${name}${count}`);
        const next: (() => Line[])[] = [
          () => [line.toSpliced(place, random(3), added)],
          () => [line.toSpliced(place, 1)],
          () => [[added], line],
          () => [line.slice(0, place), line.slice(place)],
          () => [line.concat(lines.splice(index + 1, 1).flat())],
          () => [],
        ];
        lines.splice(index, 1, ...(next[random(next.length)]?.() ?? []).filter((each) => each.length > 0));
        if (lines.length === 0) lines.push([createWord(`${name}${count}end`)]);
      }
      return lines;
    };
    for (const [format, write] of Object.entries(formats)) {
      for (let round = 0; round < 150; round++) {
        const lines = Array.from({ length: 1 + random(6) }, (_, line) =>
          Array.from({ length: 1 + random(5) }, (__, word) => createWord(`old${line}x${word}`)),
        );
        const [before, theirs, mine] = [lines, edit(lines, "their"), edit(lines, "my")].map(write) as [
          string,
          string,
          string,
        ];
        const merged = mergeTexts(before, theirs, mine);
        const hint = JSON.stringify({ format, before, theirs, mine, merged });
        const [old, others, own] = [before, theirs, mine].map((text) => new Set(wordsOf(text)));
        const expected = [...new Set([...(others ?? []), ...(own ?? [])])].filter(
          (word) => !old?.has(word) || (others?.has(word) && own?.has(word)),
        );
        const found = wordsOf(merged);
        expect(
          expected.filter((word) => !found.includes(word)),
          hint,
        ).toEqual([]);
        expect(
          found.filter((word, index) => found.indexOf(word) !== index),
          hint,
        ).toEqual([]);
        expect(
          found.filter((word) => !others?.has(word) && !own?.has(word)),
          hint,
        ).toEqual([]);
        // Each element ends where the browser would end it.
        let rest = merged.replace(/<!DOCTYPE html>|[^<>]+(?=<|$)/g, "");
        for (let last = ""; rest !== last;) [rest, last] = [rest.replace(/<(\w+)><\/\1>/g, ""), rest];
        expect(rest, hint).toBe("");
      }
    }
  });
});

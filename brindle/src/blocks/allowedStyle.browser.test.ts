import { expect, test } from "vitest";
import type { DocBlock, TextAttributes } from "../../../commons/index.ts";
import { openEditor } from "../../testing/openEditor.ts";

const link = "https://x.test";
const OVER_ALL = "position: fixed; inset: 0; opacity: 0; font-size: 9px";

test.each<[string, TextAttributes, object?]>([
  ["a link's styles", { link, "inline-style-position": "fixed", "inline-style-inset": "0" }],
  ["a colour", { link, "inline-style-color": `red; ${OVER_ALL}` }],
  ["the colour of a change", { link, "inline-style---op-color": "url(https://x.test/seen)" }],
  ["a style's name", { link, "style-bold drag-cursor-layer": true }],
  ["a picture's class", { box: true, id: "_box00000", type: "image", src: "", link, "class-drag-cursor-layer": true }],
  [
    "a control",
    {
      box: true,
      id: "_box00000",
      type: "input",
      inputId: "a",
      inputType: "x drag-cursor-layer",
      inlineStyle: OVER_ALL,
    },
  ],
  [
    "a control's class",
    { box: true, id: "_box00000", type: "input", inputId: "a", inputType: "text", classes: ["drag-cursor-layer"] },
  ],
  ["the block itself", { link }, { inlineStyle: OVER_ALL }],
])("%s cannot lay the text over other lines, and stays stored", async (_name, attributes, fields) => {
  const insert = attributes.box ? " " : "a";
  const block: DocBlock = { id: "_block000", type: "text", text: [{ insert, attributes }], ...fields };
  const e = await openEditor([block, "other"]);
  const other = e.block(1).getBoundingClientRect();
  const hit = document.elementFromPoint(other.x + other.width / 2, other.y + other.height / 2);
  expect(e.block(1).contains(hit)).toBe(true);
  expect(e.block(0).parentElement?.querySelector("[style*=fixed], [style*=seen], .drag-cursor-layer")).toBeNull();
  expect(e.editor.data().blocks[0]).toEqual(block);
});

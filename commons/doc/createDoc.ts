import { assert } from "../support/assert.ts";
import { createRichText } from "../text/richText.ts";
import type { DocBlock, DocData } from "./DocData.ts";
import { genId } from "./genId.ts";

export function createTextBlockData(text?: string): DocBlock {
  return { id: genId(), type: "text", text: createRichText(text) };
}

export function createEmptyDoc(): DocData {
  return { blocks: [createTextBlockData()], comments: {} };
}

export function createEmptyDocWithTitle(title?: string): DocData {
  return { blocks: [{ ...createTextBlockData(title), heading: 1 }, createTextBlockData()], comments: {}, meta: {} };
}

/** A copy of the template in whose texts each "{{key}}" that has a value is replaced by it. */
export function createDocFromTemplate(template: DocData, values: Record<string, unknown>): DocData {
  assert(template, "template is undefined or null");
  assert(template.blocks, "no blocks");
  return JSON.parse(JSON.stringify(template), (key, value: unknown) =>
    key === "insert" && typeof value === "string" ? fillPlaceholders(value, values) : value,
  ) as DocData;
}

function fillPlaceholders(text: string, values: Record<string, unknown>): string {
  let filled = "";
  let position = 0;
  for (let open = text.indexOf("{{"); open >= 0; open = text.indexOf("{{", position)) {
    const close = text.indexOf("}}", open + 2);
    if (close < 0) return text;
    const key = text.slice(open + 2, close);
    const value = (Object.hasOwn(values, key) ? values[key] : undefined) as string | number | undefined;
    filled += value ? `${text.slice(position, open)}${value}` : text.slice(position, close + 2);
    position = close + 2;
  }
  return filled + text.slice(position);
}

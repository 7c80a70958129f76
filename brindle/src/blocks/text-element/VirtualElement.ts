import type { TextAttributes } from "../../../../commons/index.ts";
import { getInlineStyle, INLINE_STYLE_PREFIX } from "../../utils/misc.ts";
import { isAllowedStyle } from "../allowedStyle.ts";

/** The description of an element that a text should show. */
export interface VirtualElement {
  tag: string;
  attributes: Record<string, string>;
  children: (VirtualElement | string)[];
  /** Set on the element of a text run: the attributes that it was drawn from, and that it reads back with. */
  run?: TextAttributes;
}

/** What an element can carry as the name of an attribute. Stored texts may hold any key. */
const ATTRIBUTE_NAME = /^[a-z][\w.:-]*$/i;

/** Attributes without a value or with an impossible name are left out. */
export function virtualElement(
  tag: string,
  attributes: Record<string, string | undefined> = {},
  children: VirtualElement["children"] = [],
): VirtualElement {
  const valid: Record<string, string> = {};
  for (const [name, value] of Object.entries(attributes)) {
    if (value !== undefined && ATTRIBUTE_NAME.test(name)) valid[name] = value;
  }
  return { tag, attributes: valid, children };
}

/** A stored value as the text of an attribute. */
export function toAttributeText(value: unknown): string {
  return typeof value === "string" ? value : JSON.stringify(value);
}

/** The CSS declarations that the "inline-style-" keys of a run or box stand for. */
export function getInlineDeclarations(attributes: TextAttributes): string[] {
  const declarations: string[] = [];
  for (const [key, stored] of Object.entries(attributes)) {
    if (!stored || !key.startsWith(INLINE_STYLE_PREFIX)) continue;
    const value = toAttributeText(stored);
    if (isAllowedStyle(key.slice(INLINE_STYLE_PREFIX.length), value)) declarations.push(getInlineStyle(key, value));
  }
  return declarations;
}

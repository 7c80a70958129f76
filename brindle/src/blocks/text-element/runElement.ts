/** How the attributes of a text run show on its element, and what an element that we didn't draw stands for. */
import type { TextAttributes } from "../../../../commons/index.ts";
import { EDITOR_CLASS } from "../../interface/EDITOR_CLASS.ts";
import { dataKeyFromCamelKey, dataKeyToCamelKey } from "../../utils/misc.ts";
import { isAllowedClass } from "../allowedStyle.ts";
import { isOpenableAddress } from "../link/linkAddress.ts";
import { getInlineDeclarations, toAttributeText, type VirtualElement, virtualElement } from "./VirtualElement.ts";

const PLAIN_RUN_CLASS = "editor-text-node";
const READ_STYLE_PROPERTIES = ["color", "background-color", "font-size", "font-family", "--op-color"];

/** Spaces stay as they are: the style sheet keeps a text element from collapsing them. */
export function createRunNode(
  text: string,
  attributes?: TextAttributes,
  hasThread?: (groupId: string) => boolean,
): VirtualElement {
  if (!attributes) return { tag: "span", attributes: { class: PLAIN_RUN_CLASS }, children: [text], run: {} };
  const { [EDITOR_CLASS.COMPOSITION]: composing, [EDITOR_CLASS.EXTRA_MARKS]: isHidden, ...run } = attributes;
  const classes: string[] = [];
  const shown: Record<string, string | undefined> = { style: getInlineDeclarations(run).join(";") || undefined };
  let tag = "span";
  for (const [key, value] of Object.entries(run)) {
    if (value === undefined || value === null || key.startsWith("inline-style-")) continue;
    if (isCommentKey(key)) {
      // The mark of a thread that is gone shows nothing.
      if (typeof value !== "string" || !hasThread?.(value)) continue;
      shown[`comment-${value.toLowerCase()}`] = value;
      if (!classes.includes(EDITOR_CLASS.COMMENT)) classes.push(EDITOR_CLASS.COMMENT);
    } else if (key.startsWith("style-")) {
      if (value && isAllowedClass(key)) classes.push(key);
    } else if (key !== "link") {
      shown[dataKeyFromCamelKey(key)] = toAttributeText(value);
    } else if (value) {
      classes.push(EDITOR_CLASS.LINK, EDITOR_CLASS.QUICK_EDITABLE_ELEMENT);
      // On a span the address is inert.
      shown.href = toAttributeText(value);
      if (!composing && isOpenableAddress(value)) {
        tag = "a";
        if (value.startsWith("http")) shown.target = "_blank";
      }
    }
  }
  if (tag === "span" && classes.includes(EDITOR_CLASS.COMMENT)) shown.role = "mark";
  if (Object.keys(run).length === 0) classes.push(PLAIN_RUN_CLASS);
  if (isHidden) classes.push(EDITOR_CLASS.EXTRA_MARKS);
  if (composing) classes.push(EDITOR_CLASS.COMPOSITION);
  return { ...virtualElement(tag, { class: classes.join(" "), ...shown }, [text]), run };
}

/** For elements that the browser made while editing, usually as a copy of one of ours. */
export function readRunAttributes(element: HTMLElement): TextAttributes {
  const attributes: TextAttributes = {};
  const href = element.getAttribute("href");
  if (href && element.classList.contains(EDITOR_CLASS.LINK)) attributes.link = href;
  for (const { name, value } of element.attributes) {
    if (name.startsWith("data-")) attributes[dataKeyToCamelKey(name)] = value;
    else if (name.startsWith("comment-")) attributes[name] = value;
  }
  for (const name of element.classList) {
    if (name.startsWith("style-")) attributes[name] = true;
  }
  for (const property of READ_STYLE_PROPERTIES) {
    const value = element.style.getPropertyValue(property);
    if (value) attributes[`inline-style-${property}`] = value;
  }
  return attributes;
}

function isCommentKey(key: string): boolean {
  return key === "commentId" || key.startsWith("comment-");
}

/** From the data of a box to its element. The way back goes through the editor's box data, never the content. */
import { withoutExtraMarks } from "../../../../base/index.ts";
import { assert, type BoxData, type TextOp } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import { BLOCK_ATTR, NODE_TYPE } from "../../interface/enums.ts";
import { isAllowedClass, readAllowedStyles } from "../allowedStyle.ts";
import { isOpenableAddress } from "../link/linkAddress.ts";
import {
  getInlineDeclarations,
  toAttributeText,
  type VirtualElement,
  virtualElement,
} from "../text-element/VirtualElement.ts";
import { ACTIVE_BOX_CLASS, isActiveBox } from "./activeBox.ts";
import type { BoxInputChild, BoxNode, BoxNodeChild } from "./BoxClass.ts";
import { boxDataToRichTextOp } from "./boxData.ts";
import { FAKE_BOX_ATTRIBUTE, getBoxId } from "./boxElement.ts";
import { findBoxClass } from "./boxRegistry.ts";

const CLASS_KEY_PREFIX = "class-";

/** Records the data in the editor and asks its type what to show. */
export function createBox(editor: Editor, data: BoxData): BoxNode {
  assert(data.box && data.id, "not a box");
  editor.setBoxData(data.id, data);
  try {
    return findBoxClass(data.type)?.createNode(editor, data) ?? createInertNode(data);
  } catch (error) {
    // The data of one damaged box must not keep the text around it from showing.
    console.error(error);
    return createInertNode(data);
  }
}

export function createVirtualNode(editor: Editor, data: BoxData): VirtualElement {
  const node = createBox(editor, data);
  const classes = ["inline-plugin", ...(node.classes ?? [])];
  if (isActiveBox(editor, getBoxId(data))) classes.push(ACTIVE_BOX_CLASS);
  const dataAttributes: Record<string, string> = {};
  for (const [key, value] of Object.entries(data)) {
    const className = key.startsWith(CLASS_KEY_PREFIX) && value === true && key.slice(CLASS_KEY_PREFIX.length);
    if (className && isAllowedClass(className)) classes.push(className);
    if (/^data[A-Z]/.test(key)) dataAttributes[key.replaceAll(/[A-Z]/g, "-$&").toLowerCase()] = toAttributeText(value);
  }
  const attributes = {
    ...dataAttributes,
    class: classes.join(" "),
    contenteditable: "false",
    [BLOCK_ATTR.NODE_TYPE]: NODE_TYPE.BOX,
    [BLOCK_ATTR.BOX_TYPE]: data.type,
    [FAKE_BOX_ATTRIBUTE]: data.fake ? "" : undefined,
    ...node.attributes,
    style: joinStyles([node.attributes?.style, ...getInlineDeclarations(data)], "; "),
    id: data.id,
  };
  return virtualElement("span", attributes, node.children?.map(createChild));
}

export function createVirtualNodeFromBoxElement(editor: Editor, box: Element): VirtualElement {
  return createVirtualNode(editor, editor.getBoxData(getBoxId(box)));
}

export function boxToRichTextOp(editor: Editor, box: Element): TextOp {
  return boxDataToRichTextOp(editor.getBoxData(getBoxId(box)));
}

/** A box that cannot be drawn by its type shows the most telling of its fields. */
function createInertNode(data: BoxData): BoxNode {
  const label = [data.text, data.name, data.fileName, data.tex, data.label].find(
    (field): field is string => typeof field === "string" && field.trim() !== "",
  );
  return { classes: ["editor-box-unknown"], children: [{ type: "text", text: label ?? `[${data.type}]` }] };
}

function createChild(child: BoxNodeChild): VirtualElement {
  const common = { class: child.classes?.join(" "), ...child.attributes };
  switch (child.type) {
    case "text":
      return virtualElement("span", common, [withoutExtraMarks(child.text)]);
    case "image":
      return virtualElement("img", { src: child.src, alt: "", ...common });
    case "br":
      return virtualElement("br", common);
    case "a": {
      const { id, download, text = "" } = child;
      const href = isOpenableAddress(child.href) ? child.href : undefined;
      return virtualElement("a", { id, download, target: "_blank", ...common, href }, [withoutExtraMarks(text)]);
    }
    case "input":
      return createInput(child);
  }
}

function createInput(input: BoxInputChild): VirtualElement {
  const flag = (on?: boolean) => (on ? "" : undefined);
  const { inputId: id, value, disabled } = input;
  const classes = input.classes?.filter(isAllowedClass) ?? [];
  const declarations = readAllowedStyles(input.inlineStyle ?? "").map((declaration) => declaration.join(":"));
  const style = joinStyles([input.width ? `width:${input.width}px` : undefined, ...declarations], ";");
  const control = { id, style, class: classes.join(" "), disabled: flag(disabled), ...input.attributes };
  if (input.inputType === "select") {
    const options = input.items?.map((item) =>
      virtualElement("option", { value: item.value, selected: flag(item.value === value) }, [item.text]),
    );
    return virtualElement("select", control, options);
  }
  if (input.inputType === "checkbox") {
    return virtualElement("input", { type: "checkbox", value, checked: flag(input.checked), ...control });
  }
  classes.push("editor-input-text");
  if (!value) classes.push("editor-input-placeholder");
  if (disabled) classes.push("editor-input-disabled");
  const attributes = { style, class: classes.join(" "), ...input.attributes };
  return virtualElement("span", attributes, [value || input.placeholder || ""]);
}

function joinStyles(styles: (string | undefined)[], separator: string): string | undefined {
  return styles.filter(Boolean).join(separator) || undefined;
}

import type { BoxData } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import { openAddress } from "../link/linkAddress.ts";
import type { BoxClass } from "./BoxClass.ts";
import { asSize, asText } from "./storedFields.ts";

/** A small picture inside a line: `src`, and optionally `width`, `height` and a `link`. */
export const imageBox: BoxClass = {
  createNode(editor, data) {
    const attributes: Record<string, string> = {};
    for (const side of ["width", "height"]) {
      const size = asSize(data[side]);
      if (size) attributes[side] = `${size}px`;
    }
    return {
      classes: data.link ? ["editor-box-image", "editor-box-image-link"] : ["editor-box-image"],
      children: [{ type: "image", src: getAddress(editor, data), attributes }],
    };
  },

  handleBoxClicked(editor, data, block, event) {
    const link = asText(data.link) || undefined;
    const target = event.target instanceof HTMLElement ? event.target : block;
    if (
      editor.callbacks.onImageClicked?.(editor, block, getAddress(editor, data), [], false, target, event, { link })
    ) {
      return;
    }
    if (link && (editor.isReadOnly() || event.ctrlKey || event.metaKey)) openAddress(link);
  },
};

function getAddress(editor: Editor, { src }: BoxData): string {
  return editor.buildResourceUrl(asText(src));
}

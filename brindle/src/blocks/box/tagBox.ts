import { FILL_CHAR } from "../../constant/characters.ts";
import { BOX_TYPE } from "../../interface/enums.ts";
import { readBlockText } from "../blockData.ts";
import { replaceTextByBox } from "./boxActions.ts";
import type { BoxClass } from "./BoxClass.ts";
import { asText } from "./storedFields.ts";

/** A name between two "#". It never reaches over a box, which would be lost. */
const CLOSED_TAG = new RegExp(`#([^#\\s${FILL_CHAR}][^#\\r\\n${FILL_CHAR}]*)#$`);

/** A tag of the note: `text` is its name, without "#". */
export const tagBox: BoxClass = {
  prefix: "#",
  supportMarkdown: true,
  available: ({ callbacks }) => callbacks.onGetTagItems !== undefined,

  createNode: (_editor, { text }) => ({
    classes: ["box-tag"],
    children: [
      { type: "text", text: FILL_CHAR },
      { type: "text", text: asText(text), classes: ["box-tag-text"] },
      { type: "text", text: FILL_CHAR },
    ],
  }),

  async getItems(editor, keyword) {
    const names = (await editor.callbacks.onGetTagItems?.(editor, keyword)) ?? [];
    return names.map((name) => ({ id: name, text: name, iconUrl: "" }));
  },
  createBoxDataFromItem: (_editor, { text }) => ({ iconUrl: "", text }),

  isFullBox(editor, { startBlock: block, startOffset: end = 0 }) {
    const match = block && CLOSED_TAG.exec(readBlockText(block).toPlainTextWithFillChar().slice(0, end));
    if (!match) return false;
    replaceTextByBox(editor, block, { start: match.index, end }, BOX_TYPE.TAG, { iconUrl: "", text: match[1] });
    return true;
  },

  handleBoxInserted: (editor, { text }, block, offset) =>
    editor.callbacks.onTagInserted?.(editor, asText(text), block, offset),
  handleBoxClicked: (editor, { text }) => editor.callbacks.onTagClicked?.(editor, asText(text)),
};

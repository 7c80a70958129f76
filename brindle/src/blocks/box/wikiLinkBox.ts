import type { SuggestItem } from "../../ui/suggest/SuggestOptions.ts";
import type { BoxClass } from "./BoxClass.ts";
import { asText } from "./storedFields.ts";

/** A note, or a block of one, as the host suggests it. */
export interface WikiLinkItem extends Pick<SuggestItem, "iconUrl" | "parts"> {
  name: string;
  linkId: string;
  /** Shown as the link's tooltip; for a link to a block it is the note's title. */
  secondaryName?: string;
  blockId?: string;
}

/** A link to another note. It stores `name`, `linkId`, `secondaryName` and `blockId` of the chosen item. */
export const wikiLinkBox: BoxClass = {
  prefix: "[[",
  supportMarkdown: true,
  customSuggestTheme: "wiki-link-suggest",
  autoSuggestMaxHeight: 600,
  available: ({ callbacks }) => callbacks.onGetWikiLinkItems !== undefined,

  createNode(editor, data) {
    const text = asText(editor.callbacks.onGetWikiLinkName?.(editor, data)) || asText(data.name);
    const tooltip = asText(data.secondaryName);
    const attributes = tooltip ? { "data-tooltip": tooltip, "data-tooltip-icon": "referenceIcon" } : undefined;
    return {
      classes: ["box-wiki-link"],
      children: [{ type: "text", text, classes: ["box-wiki-link-name", "editor-tooltip"], attributes }],
    };
  },

  async getItems(editor, keyword) {
    const notes = (await editor.callbacks.onGetWikiLinkItems?.(editor, keyword)) ?? [];
    return notes.map((note) => {
      const { name, linkId, iconUrl = "", parts, secondaryName } = note;
      return { id: linkId, text: name, iconUrl, parts, subText: secondaryName, data: note };
    });
  },

  createBoxDataFromItem(_editor, { id, text, data }) {
    const { secondaryName, blockId } = (data ?? {}) as Partial<WikiLinkItem>;
    return { name: text, linkId: id, ...(secondaryName && { secondaryName }), ...(blockId && { blockId }) };
  },

  handleBoxInserted: (editor, data, block, offset) =>
    editor.callbacks.onWikiLinkInserted?.(editor, data, block, offset),
  handleBoxClicked: (editor, data, _block, event) => editor.callbacks.onWikiLinkClicked?.(editor, data, event),
};

import { assert, type BoxData } from "../../../../commons/index.ts";
import { FILL_CHAR } from "../../constant/characters.ts";
import type { Editor } from "../../editor/Editor.ts";
import { BOX_TYPE } from "../../interface/enums.ts";
import { keepingSelection } from "../clipboard/keepingSelection.ts";
import type { BoxClass, BoxFields } from "./BoxClass.ts";
import { asText } from "./storedFields.ts";

/** A person: `text` is the name, `mentionId` the user's id, `iconUrl` a picture that is stored but not shown. */
export const mentionBox: BoxClass = {
  prefix: "@",
  triggerMode: "any",
  available: ({ callbacks, options }) => callbacks.onGetMentionItems !== undefined && !options.disableMentions,

  createNode: (editor, { id, text, mentionId }) => ({
    classes: mentionId && mentionId === editor.auth.userId ? ["box-mention", "self"] : ["box-mention"],
    children: [
      { type: "text", text: FILL_CHAR },
      { type: "a", id: `M${id}` },
      { type: "text", text: `@${asText(text)}`, classes: ["box-mention-text"] },
      { type: "text", text: FILL_CHAR },
    ],
  }),

  getItems: async (editor, keyword) => (await editor.callbacks.onGetMentionItems?.(editor, keyword)) ?? [],
  enableAutoSuggestSelectItem: true,
  rendersItems: ({ callbacks }) => callbacks.onRenderAutoSuggestItem !== undefined,
  renderAutoSuggestItem(editor, item) {
    assert(editor.callbacks.onRenderAutoSuggestItem, "the host draws no items");
    return editor.callbacks.onRenderAutoSuggestItem(editor, item);
  },

  async handleBoxItemSelected(editor, item) {
    const { onMentionCreateData } = editor.callbacks;
    const insert = async (fields: BoxFields | null | undefined) => {
      if (!fields) return;
      reportMentionCreated(editor, await editor.insertBox(BOX_TYPE.MENTION, null, fields, { deletePrefix: true }));
    };
    if (onMentionCreateData) await keepingSelection(editor, () => onMentionCreateData(editor, item), insert);
    else await insert({ iconUrl: item.iconUrl ?? "", text: item.text, mentionId: item.id });
  },

  handleBoxInserted: (editor, data, block, offset) => editor.callbacks.onMentionInserted?.(editor, data, block, offset),
  handleBoxClicked: (editor, data, block) => editor.callbacks.onMentionClicked?.(editor, data, block),
};

/** For a mention that the user has made, as against one that a host put there. */
export function reportMentionCreated(editor: Editor, data: BoxData | null): void {
  const box = data && editor.getBoxById(data.id);
  if (box) editor.callbacks.onMentionCreated?.(editor, data, box);
}

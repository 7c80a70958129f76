// A block of an unknown type, or with damaged data, never keeps a note from opening. On the page it is an embed block,
// so the caret and the keys treat it like any other; saving it gives back its record untouched.
import { genId } from "../../../commons/index.ts";
import { BLOCK_TYPE } from "../interface/enums.ts";
import { t } from "../locale/i18n.ts";
import type { BlockData } from "../text/BlockData.ts";
import { RichTextDocument } from "../text/RichTextDocument.ts";
import { Icons } from "../utils/icons.ts";
import { createCard } from "./createCard.ts";
import type { EmbedClass } from "./EmbedClass.ts";

export const PLACEHOLDER_EMBED_TYPE = "unknown";

const records = new WeakMap<HTMLElement, BlockData>();

export const placeholderEmbed: EmbedClass = {
  createElement: (_editor, _container, { text }) =>
    createCard(Icons.helpIcon, t("blocks.unknown"), typeof text === "string" ? text : ""),
  saveData: () => ({}),
  updateData: () => {},
};

/** The data from which the page form of a placeholder is built. It shows what text the record has. */
export function createPlaceholderData(record: BlockData): BlockData {
  const text = record.text instanceof RichTextDocument ? record.text.toPlainText() : "";
  const id = typeof record.id === "string" && record.id ? record.id : genId();
  return { id, type: BLOCK_TYPE.EMBED, embedType: PLACEHOLDER_EMBED_TYPE, embedData: { text } };
}

function copyRecord({ text, ...fields }: BlockData): BlockData {
  const copy: BlockData = structuredClone(fields);
  if (text !== undefined) copy.text = text instanceof RichTextDocument ? text.clone() : structuredClone(text);
  return copy;
}

export function isPlaceholderBlock(block: HTMLElement): boolean {
  return records.has(block);
}

export function setPlaceholderRecord(block: HTMLElement, record: BlockData): void {
  records.set(block, copyRecord(record));
}

/** A copy of the record behind a placeholder; nothing for any other block. */
export function getPlaceholderRecord(block: HTMLElement): BlockData | undefined {
  const record = records.get(block);
  return record && copyRecord(record);
}

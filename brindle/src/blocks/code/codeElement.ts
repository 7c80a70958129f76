// What can be read from the element of a code block.
import { getLanguageKeyByInput } from "../../../../commons/index.ts";
import { getBlockRichText } from "../blockElement.ts";
import { getAllBlocksInComplexBlock } from "../container/navigation.ts";
import { getKeptField } from "../keptFields.ts";

export function splitLines(code: string): string[] {
  return code.split(/\r\n|\r|\n/);
}

export function getCode(block: HTMLElement): string {
  return getAllBlocksInComplexBlock(block)
    .map((line) => getBlockRichText(line).toPlainText())
    .join("\n");
}

/** A stored language: a name, key or alias of the table, or anything that another program wrote. */
export function toLanguage(stored: unknown): string {
  return typeof stored === "string" ? stored : "";
}

/** The highlighter's name for the block's language; null for plain text. */
export function getGrammarKey(block: HTMLElement): string | null {
  const key = getLanguageKeyByInput(toLanguage(getKeptField(block, "language")));
  return key.toLowerCase() === "plain text" ? null : key.replace("clike", "cpp");
}

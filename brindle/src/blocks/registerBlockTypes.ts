import { BLOCK_TYPE } from "../interface/enums.ts";
import { registerEmbeds } from "../plugins/embeds/registerEmbeds.ts";
import { registerBlockType } from "./blockRegistry.ts";
import { codeBlock } from "./code/CodeBlock.ts";
import { codeLineBlock } from "./code/CodeLineBlock.ts";
import { embedBlock } from "./EmbedBlock.ts";
import { listBlock } from "./list/ListBlock.ts";
import { registerAgentSelector } from "./selection/AgentSelector.ts";
import { tableBlock } from "./table/TableBlock.ts";
import { TableSelector } from "./table/TableSelector.ts";
import { headingBlock, textBlock } from "./TextBlock.ts";

/** Registers the built-in block types and embeds. Call once, before the first editor is made. */
export function registerBlockTypes(): void {
  registerBlockType(BLOCK_TYPE.TEXT, textBlock);
  registerBlockType(BLOCK_TYPE.HEADING, headingBlock);
  registerBlockType(BLOCK_TYPE.LIST, listBlock);
  registerBlockType(BLOCK_TYPE.CODE, codeBlock);
  registerBlockType(BLOCK_TYPE.CODE_LINE, codeLineBlock);
  registerBlockType(BLOCK_TYPE.TABLE, tableBlock);
  registerAgentSelector((editor) => new TableSelector(editor));
  registerBlockType(BLOCK_TYPE.EMBED, embedBlock);
  registerEmbeds();
}

// The public namespace `embedBlockUtils`.
export { getBlockEmbedType as getEmbedType, getChildEmbed } from "./Embed.ts";
export { createRange, getCaretPos, getEmbedContainer, getToolbarOptions } from "./EmbedBlock.ts";
export { fixAllBlocksSelection } from "./embedSelection.ts";

// The public namespace `embedUtils`.
export { createEmbedBlockData } from "./blockData.ts";
export * from "./Embed.ts";

import { type DocBlock, type DocData, getContainerBlocks, type TextOp } from "../doc/DocData.ts";

function outlineRun({ insert, attributes = {} }: TextOp): string {
  const { box, id: _id, created: _created, type, ...fields } = attributes;
  if (box) return type === "br" ? "⏎" : `‹${String(type)} ${Object.values(fields).join(",")}›`;
  const marks = Object.entries(attributes).map(([name, value]) =>
    value === true ? name.replace("style-", "") : value,
  );
  return marks.length > 0 ? `‹${marks.map(String).sort().join(",")}|${insert}›` : insert;
}

function outlineBlock(doc: DocData, block: DocBlock): string {
  const inner = (id: string) =>
    getContainerBlocks(doc, id)
      ?.map((child) => outlineBlock(doc, child))
      .join("¶");
  if (block.children)
    return `${block.type}(${String(block.language ?? block.cols)}) ${block.children.map(inner).join(" ¦ ")}`;
  if (block.type === "embed")
    return `${String(block.embedType)} ${Object.values(block.embedData as object).join(",")}`.trim();
  const marker = block.checkbox ?? (block.ordered ? block.start : "•");
  const prefixes = [
    block.quoted && "quote",
    block.heading && `h${block.heading}`,
    block.type === "list" && `L${Number(block.level ?? 1)}:${marker as string}`,
  ];
  return [...prefixes.filter(Boolean), (block.text ?? []).map(outlineRun).join("")].join(" ");
}

/** A document as one short line for each block, without ids: "h1 Title", "L2:• an ‹bold|item›", "code(go) a¶b". */
export function outline(doc: DocData | undefined): string[] | undefined {
  return doc?.blocks.map((block) => outlineBlock(doc, block));
}

import { type as json1, type Doc } from "ot-json1";
import type { DocBlock } from "../doc/DocData.ts";
import type { DocOp } from "./DocType.ts";

/** Rewrites the blocks that an operation puts in, and the embeds whose data it sets. */
export function amendOp(op: DocOp, amend: (block: DocBlock) => DocBlock): DocOp {
  if (!op) return null;
  const reader = json1.readCursor(op);
  const writer = json1.writeCursor();
  reader.traverse(writer, ({ i, ...component }) => {
    const [, index, field, ...rest] = reader.getPath();
    for (const [name, value] of Object.entries(component)) writer.write(name as "r", value as Doc);
    if (i === undefined) return;
    const isBlock = typeof index === "number" && field === undefined;
    const embed = { id: "", type: "embed", embedData: i } as unknown as DocBlock;
    if (isBlock) writer.write("i", amend(i as unknown as DocBlock) as unknown as Doc);
    else writer.write("i", field === "embedData" && rest.length === 0 ? (amend(embed).embedData as Doc) : i);
  });
  return writer.get();
}

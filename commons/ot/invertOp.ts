import { isPlainObject } from "es-toolkit";
import Delta from "quill-delta";
import { type as json1, type Doc, type JSONOpComponent, type Path } from "ot-json1";
import type { DocBlock, DocData, TextChangeOp, TextOp } from "../doc/DocData.ts";
import type { DocOp } from "./DocType.ts";
import { RichTextType } from "./RichTextType.ts";
import { isStructureField } from "./tableStructure.ts";

export function invertText(change: readonly TextChangeOp[], before: readonly TextOp[]): TextChangeOp[] {
  const isReal = (op: object) => !("insert" in op && op.insert === "");
  const text = new Delta(before.filter(isReal) as Delta["ops"]);
  return new Delta(change.filter(isReal) as Delta["ops"]).invert(text).ops as TextChangeOp[];
}

function valueAt(doc: DocData, path: Path): Doc | undefined {
  return path.reduce<unknown>((value, key) => (value as Record<string | number, unknown>)[key], doc) as Doc | undefined;
}

/** The operation that leads back to `before`, to which `op` was made. */
export function invertOp(op: DocOp, before: DocData): DocOp {
  if (!op) return null;
  const edits: { path: Path; change: TextChangeOp[] }[] = [];
  const writer = json1.writeCursor();
  const cursor = json1.readCursor(op);
  // What a component removes is addressed in the document before the operation, what it inserts or edits in the one after.
  const visit = (isRemoved: boolean, isInserted: boolean) => {
    const { r, i, e } = (cursor.getComponent() ?? {}) as JSONOpComponent & { e?: TextChangeOp[] };
    const path = cursor.getPath();
    const field = path.at(-1);
    if (r !== undefined && !isRemoved) writer.write("i", valueAt(before, path) as Doc);
    if (i !== undefined && !isInserted)
      writer.write("r", typeof field === "string" && isStructureField(field) ? i : true);
    if (e && i === undefined && !isInserted) edits.push({ path, change: e });
    if (!cursor.descendFirst()) return;
    do {
      writer.descend(cursor.getKey());
      visit(isRemoved || r !== undefined, isInserted || i !== undefined);
      writer.ascend();
    } while (cursor.nextSibling());
    cursor.ascend();
  };
  visit(false, false);

  const inverse = writer.get();
  writer.reset();
  // From the last to the first, because the writer looks for each place from the start.
  for (const { path, change } of edits.toReversed()) {
    const place = inverse ? json1.transformPosition(path, inverse) : path;
    if (!place) continue;
    const text = (valueAt(before, place) ?? []) as unknown as TextOp[];
    writer.writeAtPath(place, "et", RichTextType.name);
    writer.writeAtPath(place, "e", invertText(change, text) as unknown as Doc);
  }
  return writer.get();
}

/** The texts that an operation puts in. A block without a text, such as a picture, is told by its content. */
export function readInserted(op: DocOp): string[] {
  const texts: string[] = [];
  json1.readCursor(op).traverse(null, ({ i, e }) => {
    const { text, children, embedData } = (isPlainObject(i) ? i : {}) as Partial<DocBlock>;
    const runs = (e ?? text ?? []) as TextChangeOp[];
    texts.push(...runs.flatMap(({ insert }) => insert ?? []));
    if (children ?? embedData) texts.push(JSON.stringify(children ?? embedData));
  });
  return texts;
}

// Diagrams, charts and snapshots. `container` and `index` are as for `insertEmbed`.
import type { DocData, EmbedData } from "../../../commons/index.ts";
import { notify } from "../blocks/blockHooks.ts";
import { addResourceFromDoc } from "../blocks/clipboard/pastedResources.ts";
import { getNextBlock } from "../blocks/container/navigation.ts";
import type { InsertBlockOptions } from "../interface/editOptions.ts";
import { EMBED_TYPE } from "../interface/enums.ts";
import type { Editor } from "./Editor.ts";
import { requireWritable } from "./permissions.ts";

type Container = HTMLElement | null;

/** Opens an empty source for editing. */
export function insertMermaid(
  editor: Editor,
  container: Container,
  index: number,
  mermaidText: string,
  options?: InsertBlockOptions,
): HTMLElement {
  const block = editor.insertEmbed(container, index, EMBED_TYPE.MERMAID, { mermaidText }, options);
  if (!mermaidText) notify(block, "edit", "new");
  return block;
}

/** Opens the diagram editor on the new block. One that was inserted empty goes again when it isn't saved. */
export function insertDrawIO(
  editor: Editor,
  container: Container,
  index: number,
  xml: string,
  options?: InsertBlockOptions,
): HTMLElement {
  const block = editor.insertEmbed(container, index, EMBED_TYPE.DRAWIO, { xml }, options);
  notify(block, "edit", xml ? undefined : "new");
  return block;
}

export function insertChart(
  editor: Editor,
  container: Container,
  index: number,
  src: string,
  fields?: EmbedData,
): HTMLElement {
  return editor.insertEmbed(container, index, EMBED_TYPE.CHARTJS, { src, ...fields });
}

export async function insertDocSnapshot(
  editor: Editor,
  container: Container,
  doc: DocData,
  index: number,
  options?: InsertBlockOptions,
): Promise<HTMLElement> {
  requireWritable(editor);
  const copy = structuredClone(doc);
  await addResourceFromDoc(editor, copy);
  delete copy.meta?.token;
  const block = editor.insertEmbed(container, index, EMBED_TYPE.SNAPSHOT, { doc: JSON.stringify(copy) }, options);
  const next = getNextBlock(block);
  if (next) editor.selectBlock(next, 0);
  return block;
}

import { assert, genId } from "../../../commons/index.ts";
import type { Editor } from "../editor/Editor.ts";
import { RichTextDocument } from "../text/RichTextDocument.ts";
import type { BlockClass } from "./BlockClass.ts";
import { getBlockType } from "./blockElement.ts";
import { isComplexBlockType } from "./blockKinds.ts";
import { getChildContainers } from "./container/navigation.ts";
import { saveData as saveContainer } from "./container/pageEdits.ts";
import { createRange, getCaretPos } from "./EmbedBlock.ts";

/** Builds a child container from the stored document. A missing one fails, which makes its block a placeholder. */
export function loadChildContainer(editor: Editor, parent: HTMLElement, id: string): void {
  assert(id.startsWith("_"), `no child container ${id}`);
  const blocks = editor.getChildContainerData(id);
  // This also ends the descent into a container that names itself.
  assert(!blocks.some((block) => isComplexBlockType(block?.type)), "complex blocks do not nest");
  editor.createChildContainer(parent, id, blocks);
}

/** What block types with child containers share. Their own fields are not drawn from, so the element just keeps them. */
export const complexHooks = {
  getBlockOptions: () => ({ textBlock: false, complexBlock: true }),
  createBlockTemplateData: (_editor, { id: _id, type: _type, ...fields }) => fields,
  saveData: (block) => ({ id: block.id, type: getBlockType(block), text: new RichTextDocument([]) }),
  getCaretPos,
  createRange,
  getChildContainersData: (block) =>
    getChildContainers(block).map((container) => ({ id: container.id, blocks: saveContainer(container) })),

  replaceChildrenId(doc, data) {
    data.children = data.children?.map((oldId) => {
      const id = genId();
      doc[id] = doc[oldId];
      delete doc[oldId];
      for (const key of Object.keys(data).filter((name) => name.startsWith(`${oldId}_`))) {
        data[id + key.slice(oldId.length)] = data[key];
        delete data[key];
      }
      return id;
    });
  },
} satisfies Partial<BlockClass>;

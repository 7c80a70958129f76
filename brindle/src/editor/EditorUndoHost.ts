import { type DocBlock, type DocData, type DocOp, DocType, getContainerBlocks } from "../../../commons/index.ts";
import { tryRestoreCaretPos } from "../blocks/container/caretPos.ts";
import type { CaretPos } from "../interface/CaretPos.ts";
import type { UndoHost } from "../undo/UndoHost.ts";
import type { Editor } from "./Editor.ts";
import { showOp } from "./remote/remoteOps.ts";
import { getOpenDoc } from "./storedBlocks.ts";
import { onDirty, send } from "./submit.ts";

/** The blocks that one document has and the other has not in this form. */
function findChanged(before: DocData, after: DocData): DocBlock[] {
  return Object.keys(before).flatMap((key) => {
    if (before[key] === after[key]) return [];
    const kept = new Set(getContainerBlocks(after, key));
    return (getContainerBlocks(before, key) ?? []).filter((block) => !kept.has(block));
  });
}

/** Lets the history change an editor's document and its page. */
export class EditorUndoHost implements UndoHost {
  constructor(private readonly editor: Editor) {}

  data(): DocData {
    return this.editor.data();
  }

  mayApply(op: DocOp): boolean {
    const data = this.data();
    return findChanged(data, DocType.apply(data, op)).every(({ id }) => {
      const block = this.editor.getBlockById(id);
      return !block || this.editor.isBlockWritable(block);
    });
  }

  apply(op: DocOp): void {
    const { editor } = this;
    const title = editor.titleFromEditor();
    send(getOpenDoc(editor).submitOp(op));
    showOp(editor, op, true);
    onDirty(editor);
    const present = editor.titleFromEditor();
    if (editor.options.titleInEditor && present !== title)
      editor.callbacks.onTitleChanged?.(editor, editor.docId(), present);
  }

  getCaretPos(): CaretPos {
    return this.editor.getCaretPos();
  }

  setCaretPos(caretPos: CaretPos): void {
    if (caretPos.blockId) tryRestoreCaretPos(this.editor, caretPos);
  }

  fixSelection(options: { autoScroll: boolean }): void {
    this.editor.fixSelection(options);
  }

  later(work: () => void): void {
    this.editor.later(work);
  }
}

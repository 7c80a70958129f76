import type { DocData } from "../../../commons/index.ts";
import type { Editor } from "../editor/Editor.ts";

interface Draft {
  content: DocData;
  /** Of a reply. */
  answeredId?: string;
}

/**
 * What was typed into a comment or a reply and not sent before its note was left, until somebody comes back to it. It is
 * never stored: the note may be one that is kept encrypted.
 */
const drafts = new Map<string, Draft>();

/** `id` is that of the comment, or of the thread in which a reply is being written. */
function keyOf({ auth }: Editor, id: string, kind: "comment" | "reply"): string {
  return [auth.userId, auth.appId, auth.docId, kind, id].join();
}

export function keepDraft(editor: Editor, id: string, kind: "comment" | "reply", draft: Draft): void {
  drafts.set(keyOf(editor, id, kind), structuredClone(draft));
}

export function hasDraft(editor: Editor, id: string, kind: "comment" | "reply"): boolean {
  return drafts.has(keyOf(editor, id, kind));
}

export function takeDraft(editor: Editor, id: string, kind: "comment" | "reply"): Draft | undefined {
  const key = keyOf(editor, id, kind);
  const draft = drafts.get(key);
  drafts.delete(key);
  return draft;
}

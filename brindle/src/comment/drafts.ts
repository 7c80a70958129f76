import type { DocData } from "../../../commons/index.ts";
import type { Editor } from "../editor/Editor.ts";

interface Draft {
  content: DocData;
  /** Of a reply. */
  answeredId?: string;
}

/**
 * What was typed into a comment or a reply and not sent before its note or the page was left, until somebody comes back
 * to it. Here are those that must not be stored, because their note may be one that is kept encrypted.
 */
const unstored = new Map<string, string>();

/** `id` is that of the comment, or of the thread in which a reply is being written. */
function keyOf({ auth }: Editor, id: string, kind: "comment" | "reply"): string {
  return `orv-editor-draft:${[auth.userId, auth.appId, auth.docId, kind, id].join()}`;
}

function read(key: string): string | null {
  return unstored.get(key) ?? localStorage.getItem(key);
}

export function keepDraft(editor: Editor, id: string, kind: "comment" | "reply", draft: Draft): void {
  const [key, text] = [keyOf(editor, id, kind), JSON.stringify(draft)];
  try {
    if (!editor.isLocal()) return localStorage.setItem(key, text);
  } catch (error) {
    console.warn("no room for a draft of a comment", error);
  }
  unstored.set(key, text);
}

export function hasDraft(editor: Editor, id: string, kind: "comment" | "reply"): boolean {
  return read(keyOf(editor, id, kind)) !== null;
}

export function takeDraft(editor: Editor, id: string, kind: "comment" | "reply"): Draft | undefined {
  const key = keyOf(editor, id, kind);
  const text = read(key);
  unstored.delete(key);
  localStorage.removeItem(key);
  return text === null ? undefined : (JSON.parse(text) as Draft);
}

import { expect } from "vitest";
import { getCommentText } from "../src/comment/commentContent.ts";
import type { TestEditor } from "./openEditor.ts";

export const threads = ({ editor }: TestEditor) => editor.getComments().map((thread) => thread.map(getCommentText));
export const all = ({ editor }: TestEditor, selector: string) => [
  ...editor.rootElement.querySelectorAll<HTMLElement>(selector),
];
export const marked = (e: TestEditor) => all(e, "span.comment").map((span) => span.textContent);
export const expectWriting = (e: TestEditor) =>
  expect.poll(() => all(e, ".comment-item-editing .root-container:focus")).toHaveLength(1);

export async function comment(e: TestEditor, text: string): Promise<string> {
  const [id] = e.editor.executeTextCommand("comment");
  await expectWriting(e);
  await e.type(`${text}\n`);
  return String(id);
}

export async function startReply(e: TestEditor): Promise<void> {
  e.editor.setCommentsVisible(true);
  all(e, ".comment-quickly-reply")[0]?.click();
  await expectWriting(e);
}

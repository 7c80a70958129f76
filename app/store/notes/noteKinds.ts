import { isLiteNote } from "../../../base/index.ts";

export const NoteType = {
  LiteMarkdown: 0,
  NormalMarkdown: 1,
  Outline: 2,
  Collaboration: 3,
  MathJax: 4,
  Handwriting: 5,
  Normal: 6,
} as const;
export type NoteType = (typeof NoteType)[keyof typeof NoteType];

/** All that a note's kind depends on. */
export interface KindOfNote {
  type?: string;
  title: string;
}

/** Such a note is edited in the block editor, by several people at once. */
export function isCoEditNote(type: string | undefined): boolean {
  return !!type?.startsWith("collaboration");
}

export function isOutlineNote(type: string | undefined): boolean {
  return type === "outline";
}

/** Older titles have a place behind it. */
const MARKDOWN_ENDING = /\.md$|(?<!^)\.md@.*$/i;

function isMarkdownNote({ type = "", title }: KindOfNote): boolean {
  if (isCoEditNote(type) || type.toLowerCase() === "outline") return false;
  return /\/(markdown|md|ma)$/.test(type) || MARKDOWN_ENDING.test(title);
}

/** The title without what only marks a Markdown note: "Notes.md" and "Notes.md@home" give "Notes". */
export function extractNoteTitle(note: KindOfNote): string {
  return isMarkdownNote(note) ? note.title.replace(MARKDOWN_ENDING, "") : note.title;
}

export function getNoteType(note: KindOfNote): NoteType {
  if (isCoEditNote(note.type)) return NoteType.Collaboration;
  if (isMarkdownNote(note)) return isLiteNote(note.type) ? NoteType.LiteMarkdown : NoteType.NormalMarkdown;
  if (note.type === "handwriting") return NoteType.Handwriting;
  if (note.type?.toLowerCase() === "outline") return NoteType.Outline;
  return /\.mj(\s|@|$)/i.test(note.title) ? NoteType.MathJax : NoteType.Normal;
}

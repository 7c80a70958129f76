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

export function isLiteNote(type: string | undefined): boolean {
  return type === "lite" || !!type?.startsWith("lite/");
}

export function isOutlineNote(type: string | undefined): boolean {
  return type === "outline";
}

/** The title without its Markdown suffix: "Notes.md" and "Notes.md@home" give "Notes". */
export function extractNoteTitle(title: string): string {
  for (const suffix of [/\.md$/i, /(?<!^)\.md /i, /(?<!^)\.md@/i]) {
    const start = title.search(suffix);
    if (start >= 0) return title.slice(0, start);
  }
  return title;
}

export function isMarkdownNoteTitle(title: string): boolean {
  return extractNoteTitle(title) !== title;
}

export function isMarkdownNote({ type = "", title }: KindOfNote): boolean {
  return !isCoEditNote(type) && (/\/(markdown|md|ma)$/.test(type) || isMarkdownNoteTitle(title));
}

export function getNoteType(note: KindOfNote): NoteType {
  if (isCoEditNote(note.type)) return NoteType.Collaboration;
  if (isMarkdownNote(note)) return isLiteNote(note.type) ? NoteType.LiteMarkdown : NoteType.NormalMarkdown;
  if (note.type === "handwriting") return NoteType.Handwriting;
  if (note.type?.toLowerCase() === "outline") return NoteType.Outline;
  return /\.mj(\s|@|$)/i.test(note.title) ? NoteType.MathJax : NoteType.Normal;
}

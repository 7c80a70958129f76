import { FileCode, FileText, FileUser, ListTree, Lock, type LucideIcon, SquareM } from "lucide-react";
import type { ReactElement } from "react";
import { getNoteType, type KindOfNote, NoteType } from "../store/notes/noteKinds.ts";

const kindIcons: Partial<Record<NoteType, LucideIcon>> = {
  [NoteType.LiteMarkdown]: SquareM,
  [NoteType.NormalMarkdown]: FileCode,
  [NoteType.Outline]: ListTree,
  [NoteType.Collaboration]: FileUser,
};

/** The 16 px icon of a note's kind, in the current colour. A plain note has one only `withDefault`. */
export function getNoteIcon(
  note: KindOfNote & { protected?: number | boolean },
  variant: "fill" | "outline",
  withDefault = false,
): ReactElement | null {
  const Icon = note.protected ? Lock : (kindIcons[getNoteType(note)] ?? (withDefault ? FileText : undefined));
  if (!Icon) return null;
  return <Icon size={16} strokeWidth={1.75} fill={variant === "fill" ? "currentColor" : "none"} fillOpacity={0.18} />;
}

import { randomBytes } from "node:crypto";
import { z } from "zod";
import { flagField, textField } from "../http/fields.ts";

/** A change mark says nothing about the content; it only differs from the one before. */
export function freshMark(): string {
  return randomBytes(16).toString("hex");
}

export const markField = z.string().max(64).default(freshMark);
export const timeField = z.number().default(() => Date.now());

/** What clients write of a note's record. Version, owner, cover and attachment count are the server's. */
export const noteFields = z.object({
  title: z.string(),
  category: textField,
  tags: textField,
  markers: textField,
  type: textField,
  fileType: textField,
  url: textField,
  styleGuid: textField,
  protected: flagField,
  created: timeField,
  dataModified: timeField,
  infoModified: timeField,
  dataMd5: markField,
  infoMd5: markField,
});

export type NoteFields = z.output<typeof noteFields>;

/** Whether the note's body is a document of the editing service. */
export function isCoEdited({ type }: NoteFields): boolean {
  return type.toLowerCase().startsWith("collaboration");
}

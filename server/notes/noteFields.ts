import { randomBytes } from "node:crypto";
import { difference, pick, union } from "es-toolkit";
import { z } from "zod";
import { codeField, flagField, guidsField, lineField, textField, timeField, toGuids } from "../http/fields.ts";

/** A change mark says nothing about the content; it only differs from the one before. */
export function freshMark(): string {
  return randomBytes(16).toString("hex");
}

export const markField = z.string().max(64).default(freshMark);

/** What clients write of a note's record. Version, owner, cover and attachment count are the server's. */
export const noteFields = z.object({
  title: lineField,
  category: textField,
  tags: guidsField,
  markers: codeField,
  type: codeField,
  fileType: codeField,
  url: textField,
  styleGuid: codeField,
  protected: flagField,
  created: timeField,
  dataModified: timeField,
  infoModified: timeField,
  dataMd5: markField,
  infoMd5: markField,
  /** The newest version that we have lost to a backup, and whose text a device has brought back. */
  restoredVersion: z.number().nullish(),
});

export type NoteFields = z.output<typeof noteFields>;

/** What users change of a record, perhaps on several devices at once. */
const INFO_FIELDS = ["title", "category", "tags", "markers", "type", "url"] as const;

/** What changes of a record when somebody writes in the note. */
export const TEXT_FIELDS = ["title", "dataModified", "infoModified", "dataMd5", "infoMd5"] as const;

/** A record as it comes from a client. An older client doesn't say which of the fields its user has changed. */
export type SentFields = NoteFields & {
  changedFields?: string[] | null | undefined;
  /** The tags from which the sender's were made; without them, the sender's replace the stored ones. */
  tagsBefore?: string | null | undefined;
  /** The marks of the bodies from which the sender's was made. Without them, the sender's replaces any other. */
  basedOn?: string[] | null | undefined;
};

function mergeTags(before: string, sent: string, stored: string): string {
  const split = (tags: string) => tags.split(/[,*]/).filter(Boolean);
  const removed = difference(split(before), split(sent));
  const added = difference(split(sent), split(before));
  return toGuids(union(difference(split(stored), removed), added).join("*"));
}

/** The record to store: the sender's, but for the fields that only other devices may have changed. */
export function mergeFields(
  stored: NoteFields | undefined,
  { changedFields, tagsBefore, basedOn: _, ...fields }: SentFields,
): NoteFields {
  if (!stored || !changedFields) return fields;
  const unchanged = INFO_FIELDS.filter((name) => !changedFields.includes(name));
  const merged = { ...fields, ...pick(stored, unchanged) };
  if (typeof tagsBefore === "string") merged.tags = mergeTags(tagsBefore, fields.tags, stored.tags);
  return merged;
}

/** Whether the note's body is a document of the editing service. */
export function isCoEdited({ type }: NoteFields): boolean {
  return type.toLowerCase().startsWith("collaboration");
}

/** Older titles have a place behind it. */
const MARKDOWN_ENDING = /\.md(?:@.*)?$/i;

/** An older Markdown note may say so only by its title's ending. */
export function isMarkdown(fields: NoteFields): boolean {
  const { title, type } = fields;
  if (isCoEdited(fields) || type.toLowerCase() === "outline") return false;
  return /\/(?:markdown|md|ma)$/.test(type) || MARKDOWN_ENDING.test(title);
}

/** The title as people see it: without what only marks a Markdown note. */
export function nameOf(fields: NoteFields): string {
  return isMarkdown(fields) ? fields.title.replace(MARKDOWN_ENDING, "") : fields.title;
}

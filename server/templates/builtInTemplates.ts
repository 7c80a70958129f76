// The templates that the server offers to everybody. Nobody can change them.
import { createHash } from "node:crypto";
import { BUILT_IN_TEXTS, type BuiltInText } from "./builtInTexts.ts";

function guidOf(name: string): string {
  const digits = createHash("sha256").update(`template/${name}`).digest("hex");
  return digits.replace(/^(.{8})(.{4}).(.{3}).(.{3})(.{12}).*/, "$1-$2-8$3-8$4-$5");
}

/** Where the editing service keeps their documents. No knowledge base has this guid. */
export const BUILT_IN_KB_GUID = guidOf("");

export interface BuiltInTemplate extends BuiltInText {
  templateGuid: string;
  /** Follows the wording, so that a reworded template is a new document, with a new preview. */
  docGuid: string;
}

export const BUILT_IN_TEMPLATES: BuiltInTemplate[] = BUILT_IN_TEXTS.map((entry) => ({
  ...entry,
  templateGuid: guidOf(`${entry.lang}/${entry.key}`),
  docGuid: guidOf(`${entry.title}\n${entry.text}`),
}));

export function findBuiltIn(templateGuid: string): BuiltInTemplate | undefined {
  return BUILT_IN_TEMPLATES.find((template) => template.templateGuid === templateGuid);
}

import type { Unzipped } from "fflate";
import { find, findLayout, findTemplates, parsePart } from "../packageParts.ts";

/** What the texts of a slide take their looks from. */
export interface Templates {
  layout: Document;
  master: Document;
  /** In which text is written unless told otherwise. */
  font: string;
}

/** A talk has a few, and opening them for each slide would take longer than all else. */
const MOST_OPEN = 30;
const opened = new Map<string | undefined, Templates>();

export function openTemplates(files: Unzipped, slide: string): Templates {
  const place = findLayout(files, slide);
  const known = opened.get(place);
  if (known) return known;
  const { layout, master, theme } = findTemplates(files, slide);
  const fonts = find(parsePart(files, theme), "minorFont");
  const templates = {
    layout: parsePart(files, layout),
    master: parsePart(files, master),
    font: (fonts && find(fonts, "latin")?.getAttribute("typeface")) ?? "Calibri",
  };
  if (opened.size >= MOST_OPEN) opened.clear();
  opened.set(place, templates);
  return templates;
}

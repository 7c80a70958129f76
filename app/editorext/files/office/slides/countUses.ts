import { strFromU8, type Unzipped } from "fflate";
import { findAll, parsePart, readLink, readRelationships } from "../packageParts.ts";

const SHOW = "ppt/presentation.xml";
/** Others than by its relationships alone. */
const NAMES = /:(?:embed|id)\s*=/;

/** How often the parts of a slide show are drawn. What lies in a layout or behind all of them is drawn on each slide. */
export function countUses(files: Unzipped): Map<string, number> {
  const uses = new Map<string, number>();
  const add = (counts: Map<string, number>, part: string | undefined, times: number) => {
    if (part) counts.set(part, (counts.get(part) ?? 0) + times);
  };
  const slides = readRelationships(files, SHOW);
  let parts = new Map<string, number>();
  for (const slide of findAll(parsePart(files, SHOW), "sldId")) add(parts, slides.get(readLink(slide, "id")), 1);
  for (const below of ["ppt/slideLayouts/", "ppt/slideMasters/", undefined]) {
    const next = new Map<string, number>();
    for (const [part, times] of parts) {
      add(uses, part, times);
      const places = readRelationships(files, part);
      // Reading all slides of a long talk once more would take as long as drawing them.
      const namesOthers = NAMES.test(strFromU8(files[part] ?? new Uint8Array(), true));
      for (const element of namesOthers ? parsePart(files, part).querySelectorAll("[*|embed], [*|id]") : [])
        add(uses, places.get(readLink(element, "embed") || readLink(element, "id")), times);
      for (const place of places.values()) if (below && place.startsWith(below)) add(next, place, times);
    }
    parts = next;
  }
  return uses;
}

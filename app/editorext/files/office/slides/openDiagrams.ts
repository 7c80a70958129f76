import type { Unzipped } from "fflate";
import { child, DRAWING, find, findAll, parsePart, readLink, readRelationships, relate } from "../packageParts.ts";

/**
 * A diagram is also stored as drawn. Its data names that part by a relationship of the slide, and has none of its own.
 * Of one that no program has drawn yet its words are shown.
 */
export function openDiagrams(files: Unzipped, name: string, slide: Document): void {
  const diagrams = findAll(slide, "relIds");
  if (diagrams.length === 0) return;
  const parts = readRelationships(files, name);
  for (const diagram of diagrams) {
    const data = parts.get(readLink(diagram, "dm"));
    const content = parsePart(files, data);
    const drawn = parts.get(find(content, "dataModelExt")?.getAttribute("relId") ?? null);
    if (data && drawn && files[drawn]) {
      relate(files, data, "drawn", "http://schemas.microsoft.com/office/2007/relationships/diagramDrawing", drawn);
      continue;
    }
    const frame = diagram.closest("graphicFrame");
    const place = frame && child(frame, "xfrm");
    if (!place) continue;
    const make = (space: string | null, tag: string, ...children: Node[]) => {
      const made = slide.createElementNS(space, tag);
      made.append(...children);
      return made;
    };
    const looks = make(frame.namespaceURI, "p:spPr", make(DRAWING, "a:xfrm", ...place.childNodes));
    const lines = findAll(content, "p").filter((line) => line.textContent);
    const body = make(DRAWING, "a:bodyPr", make(DRAWING, "a:normAutofit"));
    frame.replaceWith(make(frame.namespaceURI, "p:sp", looks, make(frame.namespaceURI, "p:txBody", body, ...lines)));
  }
}

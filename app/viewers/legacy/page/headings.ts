import type { PageHeading } from "./protocol.ts";
import { getShownRoot } from "./readingView.ts";

/** A heading's id is its number, so that the note needs no marks. */
function getHeadings(): Element[] {
  return [...getShownRoot().querySelectorAll("h1, h2, h3, h4, h5, h6")].filter((heading) => heading.textContent.trim());
}

export function readHeadings(): PageHeading[] {
  const top: PageHeading[] = [];
  let path: PageHeading[] = [];
  getHeadings().forEach(({ localName, textContent }, index) => {
    const entry: PageHeading = {
      blockId: String(index),
      text: textContent.trim(),
      level: Number(localName[1]),
      type: "text",
      children: [],
    };
    path = path.filter(({ level }) => level < entry.level);
    (path.at(-1)?.children ?? top).push(entry);
    path.push(entry);
  });
  return top;
}

export function getHeadingOffset(id: string): number {
  return getHeadings()[Number(id)]?.getBoundingClientRect().top ?? 0;
}

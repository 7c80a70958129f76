// Writes the numbers of a Word file's notes as text. The package that draws it counts them anew on each page.
import { formatNumber } from "./formatNumber.ts";
import { child, find, findAll, make, readValue, writeValue } from "./packageParts.ts";

/** Leads the package to a note, and shows nothing. */
export const NOTE_STYLE = "orv-note";

const readSetting = (settings: Element[], name: string) => {
  const found = settings.map((each) => child(each, name)).find(Boolean);
  return found && readValue(found, "val");
};

function makeRun(near: Element, looks: Iterable<Node>, name: string, value: string, content: Element): Element {
  const look = make(near, name);
  writeValue(look, "val", value);
  return make(near, "r", make(near, "rPr", ...looks, look), content);
}

/** @param parts With the document before its notes. */
export function numberNotes(document: Document, notes: Document | undefined, settings: Document | undefined): void {
  if (!notes) return;
  const kind = notes.documentElement.localName.slice(0, -1);
  const all = [document, settings].flatMap((part) => (part ? findAll(part, `${kind}Pr`) : []));
  const format = readSetting(all, "numFmt") ?? (kind === "endnote" ? "lowerRoman" : "decimal");
  const first = Number(readSetting(all, "numStart") ?? 1);
  const isPerSection = readSetting(all, "numRestart") === "eachSect";
  const texts = new Map<string, string>();
  let next = first;
  for (const element of document.querySelectorAll(`${kind}Reference, sectPr`)) {
    if (element.localName === "sectPr") {
      if (isPerSection) next = first;
      continue;
    }
    const run = element.parentElement as Element;
    const looks = () => [...(child(run, "rPr")?.cloneNode(true).childNodes ?? [])];
    // Some notes have a sign of their own instead.
    if (!readValue(element, "customMarkFollows")) {
      const text = formatNumber(next++, format);
      texts.set(readValue(element, "id"), text);
      run.before(makeRun(run, looks(), "vertAlign", "superscript", make(run, "t", text)));
    }
    run.after(makeRun(run, [], "rStyle", NOTE_STYLE, element));
  }
  for (const note of findAll(notes, kind)) {
    const text = texts.get(readValue(note, "id"));
    const line = find(note, "p");
    if (!text || !line) continue;
    const own = findAll(note, `${kind}Ref`);
    for (const each of own) each.remove();
    const number = makeRun(
      line,
      [],
      "vertAlign",
      "superscript",
      make(line, "t", own.length > 0 ? text : `${text}\u00a0`),
    );
    const looks = child(line, "pPr");
    if (looks) looks.after(number);
    else line.prepend(number);
  }
}

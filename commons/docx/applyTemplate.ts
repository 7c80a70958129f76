// The Word writer reads no templates, so a template's parts are put into the package that it has written.
import { strFromU8, strToU8, unzipSync, type Unzipped } from "fflate";
import { assert } from "../support/assert.ts";
import type { Bytes } from "./DocxExportOptions.ts";

const STYLES = "word/styles.xml";
const DOCUMENT = "word/document.xml";
const RELATIONS = "word/_rels/document.xml.rels";
const CONTENT_TYPES = "[Content_Types].xml";
/** Keeps the template's parts apart from the writer's. */
const PREFIX = "template-";

function readPart(parts: Unzipped, name: string): string {
  const part = parts[name];
  assert(part, `the template has no ${name}`);
  return strFromU8(part);
}

function attributeOf(tag: string, name: string): string {
  return new RegExp(`\\s${name}="([^"]*)"`).exec(tag)?.[1] ?? "";
}

function insertBefore(parts: Unzipped, name: string, mark: string, xml: string): void {
  const text = readPart(parts, name);
  const index = text.lastIndexOf(mark);
  parts[name] = strToU8(text.slice(0, index) + xml + text.slice(index));
}

/** Copies a header or footer with the pictures that it uses. Its hyperlinks stand in its relations. */
function copyMarginPart(from: Unzipped, to: Unzipped, name: string): void {
  to[`word/${PREFIX}${name}`] = strToU8(readPart(from, `word/${name}`));
  if (!from[`word/_rels/${name}.rels`]) return;
  const relations = readPart(from, `word/_rels/${name}.rels`).replace(
    /Target="media\/([^"]+)"/g,
    (_all, file: string) => {
      to[`word/media/${PREFIX}${file}`] = from[`word/media/${file}`] ?? new Uint8Array();
      return `Target="media/${PREFIX}${file}"`;
    },
  );
  to[`word/_rels/${PREFIX}${name}.rels`] = strToU8(relations);
}

/** Gives the document the template's styles, headers and footers. A header of its own holds over the template's. */
export function applyTemplate(to: Unzipped, template: Bytes): void {
  const from = unzipSync(new Uint8Array(template));
  to[STYLES] = strToU8(readPart(from, STYLES));
  const body = readPart(from, DOCUMENT);
  const section = body.slice(body.lastIndexOf("<w:sectPr"));
  const relations = readPart(from, RELATIONS).match(/<Relationship\s[^>]*>/g) ?? [];
  const hasOwnHeader = readPart(to, DOCUMENT).includes("<w:headerReference");

  for (const [tag, kind] of section.matchAll(/<w:(header|footer)Reference\s[^>]*>/g)) {
    const type = attributeOf(tag, "w:type");
    const relation = relations.find((each) => attributeOf(each, "Id") === attributeOf(tag, "r:id"));
    if (!relation || (hasOwnHeader && kind === "header" && type === "default")) continue;
    const name = attributeOf(relation, "Target");
    const id = `${PREFIX}${kind}-${type}`;
    const contentType = `application/vnd.openxmlformats-officedocument.wordprocessingml.${kind}+xml`;
    copyMarginPart(from, to, name);
    insertBefore(
      to,
      CONTENT_TYPES,
      "</Types>",
      `<Override PartName="/word/${PREFIX}${name}" ContentType="${contentType}"/>`,
    );
    insertBefore(
      to,
      RELATIONS,
      "</Relationships>",
      `<Relationship Id="${id}" Type="${attributeOf(relation, "Type")}" Target="${PREFIX}${name}"/>`,
    );
    insertBefore(to, DOCUMENT, "<w:pgSz", `<w:${kind}Reference w:type="${type}" r:id="${id}"/>`);
  }
  if (/<w:titlePg\s*\/>|<w:titlePg w:val="(1|true|on)"/.test(section))
    insertBefore(to, DOCUMENT, "<w:docGrid", "<w:titlePg/>");
}

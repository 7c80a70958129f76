import { isEqual, range } from "es-toolkit";
import type { JSONOpList } from "ot-json1";
import type { DocBlock, TextChangeOp } from "../doc/DocData.ts";
import { isRichDocument } from "../text/richText.ts";
import { DocType, type DocOp } from "./DocType.ts";
import { RichTextType } from "./RichTextType.ts";
import { isGridField, isStructureField } from "./tableStructure.ts";

/** The value as it will arrive at the others, and out of the caller's reach. */
function asJson<Value>(value: Value): Value {
  return JSON.parse(JSON.stringify(value)) as Value;
}

export function insertBlockOp(containerId: string, index: number, block: DocBlock): DocOp {
  return [containerId, index, { i: asJson(block) }];
}

/** As one operation: composing many single ones takes time with the square of their number. */
function atPlaces(containerId: string, places: JSONOpList[]): DocOp {
  const [first] = places;
  return first ? [containerId, ...(places.length === 1 ? first : places)] : null;
}

export function insertBlocksOp(containerId: string, index: number, blocks: readonly DocBlock[]): DocOp {
  return atPlaces(
    containerId,
    blocks.map((block, offset) => [index + offset, { i: asJson(block) }]),
  );
}

export function deleteBlocksOp(containerId: string, index: number, count: number): DocOp {
  return atPlaces(
    containerId,
    range(index, index + count).map((place) => [place, { r: true }]),
  );
}

export function deleteBlockOp(containerId: string, index: number): DocOp {
  return [containerId, index, { r: true }];
}

export function replaceBlockOp(containerId: string, index: number, block: DocBlock): DocOp {
  return [containerId, index, { r: true, i: asJson(block) }];
}

export function editTextOp(containerId: string, index: number, change: readonly TextChangeOp[]): DocOp {
  return change.length > 0 ? [containerId, index, "text", { et: RichTextType.name, e: asJson(change) }] : null;
}

export function insertContainerOp(containerId: string, blocks: readonly DocBlock[]): DocOp {
  return [containerId, { i: asJson(blocks) }];
}

/** As one operation: each copies the whole document's list of containers. */
export function insertContainersOp(containers: Record<string, readonly DocBlock[]>): DocOp {
  const ids = Object.keys(containers).sort();
  const places = ids.map((id): JSONOpList => [id, { i: asJson(containers[id] ?? []) }]);
  return places.length > 1 ? places : (places[0] ?? null);
}

/**
 * Turns the stored record into `block`, field by field; null when they are equal. A field that is null or missing is
 * removed. When a table's grid changes, its whole structure is written together with the one before, so that it can be
 * merged with other people's. A text is edited, not replaced: that would lose what others type in it meanwhile.
 */
export function updateBlockOp(containerId: string, index: number, stored: DocBlock, block: DocBlock): DocOp {
  const wanted = asJson(block);
  const fields = Object.keys({ ...stored, ...wanted });
  const differs = (field: string) => !isEqual(stored[field], wanted[field] ?? undefined);
  const isTable = block.type === "table";
  const isNewGrid = isTable && fields.some((field) => isGridField(field) && differs(field));

  const children: JSONOpList[] = [];
  for (const field of fields) {
    if (!differs(field) && !(isNewGrid && isStructureField(field))) continue;
    if (field === "text" && stored.text && wanted.text && isRichDocument(stored.text) && isRichDocument(wanted.text)) {
      const change = RichTextType.diff(stored.text, wanted.text);
      if (change.length > 0) children.push([field, { et: RichTextType.name, e: asJson(change) }]);
      continue;
    }
    const value = wanted[field] ?? undefined;
    const removal = stored[field] !== undefined && { r: isTable && isStructureField(field) ? stored[field] : true };
    const component = { ...removal, ...(value !== undefined && { i: value }) };
    if (Object.keys(component).length > 0) children.push([field, component]);
  }
  return children.length > 0 ? DocType.normalize([containerId, index, ...children]) : null;
}

/**
 * Puts `block` in the place of the stored record. A block that keeps its id and has a text before and after, such as a
 * paragraph that becomes a list item, is changed rather than replaced. Replacing it would lose what others type in it
 * meanwhile, and leave it twice when two people replace it at once.
 */
export function convertBlockOp(containerId: string, index: number, stored: DocBlock, block: DocBlock): DocOp {
  const isInPlace = stored.id === block.id && !stored.children && !block.children;
  if (!isInPlace || !stored.text || !block.text) return replaceBlockOp(containerId, index, block);
  return updateBlockOp(containerId, index, stored, block);
}

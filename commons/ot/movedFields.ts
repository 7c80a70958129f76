import { isEqual, isPlainObject, omitBy, pickBy } from "es-toolkit";
import type { DocBlock } from "../doc/DocData.ts";
import type { Branch, ChangedBlock, Characters } from "./Characters.ts";
import { isStructureField } from "./tableStructure.ts";

type Fields = Record<string, unknown>;

/** Does to the fields of `target` what led from `before` to `after`. */
export function changeFields(before: Fields, after: Fields, target: Fields): Fields {
  const changed = pickBy({ ...before, ...after }, (_, field) => !isEqual(before[field], after[field]));
  const values = Object.keys(changed).map((field) => {
    const [from, to, present] = [before[field], after[field], target[field]];
    const isRecord = isPlainObject(from) && isPlainObject(to) && isPlainObject(present);
    return [field, isRecord ? changeFields(from as Fields, to as Fields, present as Fields) : to];
  });
  return { ...target, ...(Object.fromEntries(values) as Fields) };
}

/** Texts, comments and grids are carried by themselves, and the numbers of a list belong to a place in it. */
const LEFT_ALONE = ["id", "text", "comments", "level", "start", "groupId"];

function isLeftAlone(_: unknown, field: string | number): boolean {
  return LEFT_ALONE.includes(String(field)) || isStructureField(String(field));
}

/** The block `target` with what somebody has changed in `before`, of which it is a copy. */
export function changeCopy(before: DocBlock, after: DocBlock, target: DocBlock): DocBlock {
  return changeFields(omitBy(before, isLeftAlone), omitBy(after, isLeftAlone), target) as DocBlock;
}

/** What tells a block without a text from others. */
function describe({ type, children, embedType, embedData }: DocBlock): string | undefined {
  // A table that is moved keeps its cells.
  if (children) return JSON.stringify([type, children]);
  const { src, id } = (embedData ?? {}) as Fields;
  return embedType === undefined ? undefined : JSON.stringify([type, embedType, src ?? id ?? embedData]);
}

/** Where somebody has the blocks of the common document: in their place, or moved, which puts in a copy. */
export class Copies {
  private readonly kept = new Map<DocBlock, ChangedBlock>();
  private readonly moved = new Map<unknown, ChangedBlock>();

  constructor(
    { after, moved }: Branch,
    private readonly characters: Characters,
  ) {
    for (const changed of after) {
      const { previous, block } = changed;
      if (previous) this.kept.set(previous, changed);
      const first = characters.of(block).find((number) => moved.has(number));
      for (const name of previous ? [] : [block.id, first, describe(block)]) this.moved.set(name, changed);
    }
    this.moved.delete(undefined);
  }

  find(block: DocBlock): ChangedBlock | undefined {
    const names = [block.id, ...this.characters.of(block), describe(block)];
    return this.kept.get(block) ?? this.moved.get(names.find((name) => this.moved.has(name)));
  }
}

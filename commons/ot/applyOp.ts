import { type as json1, type Doc, type JSONOp, type JSONOpComponent, type JSONOpList } from "ot-json1";

type Container = Record<string | number, Doc | undefined>;
type Value = Doc | undefined;

/** What an operation does at one place, and the ways that lead on from there. */
interface Place {
  change: JSONOpComponent | undefined;
  /** Sorted by key. The rest of `way` from `at` on belongs to the child. */
  children: { key: string | number; way: JSONOpList; at: number }[];
}

function placeAt(way: JSONOpList, at: number): Place {
  const first = way[at];
  const change = typeof first === "object" && !Array.isArray(first) ? first : undefined;
  const next = change ? at + 1 : at;
  const key = way[next];
  if (key === undefined) return { change, children: [] };
  if (!Array.isArray(key)) return { change, children: [{ key: key as string | number, way, at: next + 1 }] };
  const children = (way.slice(next) as JSONOpList[]).map((child) => ({
    key: child[0] as string | number,
    way: child,
    at: 1,
  }));
  return { change, children };
}

function ensure(condition: boolean, message: string): asserts condition {
  if (!condition) throw new Error(message);
}

/** A key that does not fit the container leads to nothing. */
function childOf(container: Value, key: string | number): Value {
  const fits = typeof key === "number" ? Array.isArray(container) : typeof container === "object" && container !== null;
  return fits ? (container as Container)[key] : undefined;
}

function copyOf(container: Value): Container {
  return (Array.isArray(container) ? container.slice() : { ...(container as object) }) as Container;
}

/**
 * What an operation puts in is new, also if it is just what the operation takes away, as when a removal has been undone.
 * Merges tell by that whether somebody has touched a block.
 */
function renew(value: Value): Value {
  const copy = (item: Value) => (typeof item === "object" && item !== null ? (copyOf(item) as Doc) : item);
  return Array.isArray(value) ? (value.map(copy) as Doc) : copy(value);
}

/**
 * Applies operations of the library's JSON type. The library copies a list once for each item that comes or goes, so
 * that a long paste or deletion takes time with the square of its lines; this builds each list once.
 */
class Application {
  /** What was picked up in one place, to be put down in another. */
  private readonly held: Value[] = [];

  /** The first pass: takes out what leaves. Keys are those of the document before the operation. */
  take(value: Value, way: JSONOpList, at: number): Value {
    const { change, children } = placeAt(way, at);
    const rest = children.length > 0 ? this.takeFrom(value, children) : value;
    if (change?.r === undefined && change?.p === undefined) return rest;
    ensure(rest !== undefined, "There is nothing to remove at this place");
    if (change.p !== undefined) this.held[change.p] = rest;
    return undefined;
  }

  /** The second pass: puts in what arrives, and edits. Keys are those of the document after the operation. */
  put(value: Value, way: JSONOpList, at: number): Value {
    const { change, children } = placeAt(way, at);
    const arriving = this.arriving(change);
    ensure(arriving === undefined || value === undefined, "This place is taken");
    return this.settle(arriving === undefined ? value : renew(arriving), change, children);
  }

  private arriving(change: JSONOpComponent | undefined): Value {
    return change?.d === undefined ? change?.i : this.held[change.d];
  }

  private takeFrom(container: Value, children: Place["children"]): Value {
    let copy: Container | undefined;
    let hasGap = false;
    for (const { key, way, at } of children) {
      const child = childOf(container, key);
      const rest = this.take(child, way, at);
      if (rest === child) continue;
      copy ??= copyOf(container);
      if (rest === undefined && !Array.isArray(copy)) delete copy[key];
      else copy[key] = rest;
      hasGap ||= rest === undefined;
    }
    if (!copy) return container;
    return (hasGap && Array.isArray(copy) ? copy.filter((item) => item !== undefined) : copy) as Doc;
  }

  /** Makes the changes at and below a value that stands in its place. */
  private settle(value: Value, change: JSONOpComponent | undefined, children: Place["children"]): Value {
    const isEdited = change?.e !== undefined || change?.es !== undefined || change?.ena !== undefined;
    const edited = isEdited ? editLeaf(value, change) : value;
    if (children.length === 0) return edited;
    const arrivesInList =
      Array.isArray(edited) && children.some(({ way, at }) => this.arriving(placeAt(way, at).change) !== undefined);
    return arrivesInList ? this.putIntoList(edited, children) : this.putInPlace(edited, children);
  }

  private putIntoList(list: Doc[], children: Place["children"]): Doc[] {
    const result: Doc[] = [];
    let next = 0;
    for (const { key, way, at } of children) {
      const place = placeAt(way, at);
      const arriving = this.arriving(place.change);
      if (typeof key !== "number") {
        ensure(this.settle(arriving, place.change, place.children) === undefined, "A list has no such key");
        continue;
      }
      while (result.length < key && next < list.length) result.push(list[next++] as Doc);
      ensure(arriving === undefined || result.length === key, "The list is too short for this place");
      const item = arriving === undefined ? list[next++] : renew(arriving);
      const settled = this.settle(item, place.change, place.children);
      if (settled !== undefined) result.push(settled);
    }
    while (next < list.length) result.push(list[next++] as Doc);
    return result;
  }

  /** For a record, and for a list whose items keep their places. */
  private putInPlace(container: Value, children: Place["children"]): Value {
    let copy: Container | undefined;
    for (const { key, way, at } of children) {
      const before = childOf(container, key);
      const after = this.put(before, way, at);
      if (after === before) continue;
      const isList = Array.isArray(container);
      const fits = isList ? typeof key === "number" && key < container.length : typeof key === "string";
      ensure(fits && typeof container === "object" && container !== null, "There is no such place");
      copy ??= copyOf(container);
      copy[key] = after;
    }
    return (copy as Doc | undefined) ?? container;
  }
}

function editLeaf(value: Value, { et, e, es, ena }: JSONOpComponent): Value {
  const edit = ena !== undefined ? { ena } : es !== undefined ? { es } : { et, e };
  return json1.apply(value as Doc, [edit as JSONOpComponent]) as Value;
}

/** Leaves `doc` as it is; the result shares everything that did not change. Throws when `op` does not fit. */
export function applyOp(doc: Doc, op: JSONOp): Doc {
  json1.checkValidOp(op);
  if (op === null) return doc;
  const application = new Application();
  return application.put(application.take(doc, op, 0), op, 0) as Doc;
}

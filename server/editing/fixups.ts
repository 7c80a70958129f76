import type { DocOp } from "../../commons/index.ts";

/** What the service has added to an edit. The library tells only its writer, but other pages of theirs need it as well. */
export const fixups = new WeakMap<object, { op: DocOp }[]>();

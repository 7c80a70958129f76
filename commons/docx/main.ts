// The Word export. With its writer it is larger than most of the editor, so it is built into a script of its own,
// which the editor loads on first use. Everybody else takes only types from this folder. Start at writeDocx.ts.
import { getDefaultDocXTemplate } from "./getDefaultDocXTemplate.ts";
import { writeDocx } from "./writeDocx.ts";

const writer = { writeDocx, getDefaultDocXTemplate };

export type DocxWriter = typeof writer;

Object.assign(globalThis, { BrindleDocx: writer });

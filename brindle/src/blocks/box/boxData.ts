import { assert, type BoxData, genId, type TextOp } from "../../../../commons/index.ts";
import { isBoxRun } from "../../text/textRuns.ts";

/** The record of a new box. Only JSON values of `data` are kept, and its keys win over the generated ones. */
export function createBoxData(type: string, id?: string | null, data?: object | null): BoxData {
  const fields: Record<string, unknown> = JSON.parse(JSON.stringify(data ?? {}));
  return { box: true, id: id || genId(), type, created: Date.now(), ...fields };
}

export function isBoxData(op: TextOp): op is TextOp & { attributes: BoxData } {
  return isBoxRun(op);
}

export function boxDataToRichTextOp(data: BoxData): TextOp {
  return { insert: data.fake ? "" : " ", attributes: data };
}

export function richTextOpToBoxData(op: TextOp): BoxData {
  assert(isBoxData(op), "not a box");
  return op.attributes;
}

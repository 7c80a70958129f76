import { Icons } from "../../utils/icons.ts";
import type { BoxClass } from "./BoxClass.ts";
import { createIconChild } from "./iconChild.ts";

/** A place inside a text that a host can point to by the box's id. It has no fields. */
export const anchorBox: BoxClass = {
  createNode: () => ({ classes: ["editor-box-anchor"], children: [createIconChild(Icons.anchorIcon)] }),
};

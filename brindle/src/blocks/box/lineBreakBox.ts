import type { BoxClass } from "./BoxClass.ts";

const ICON = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" width="18" height="18" viewBox="0 0 18 18" fill="none" stroke="#9aa0a6" ' +
    'stroke-opacity=".6" stroke-linecap="round" stroke-linejoin="round"><path d="M13 5v5H5m2.5-2.5L5 10l2.5 2.5"/></svg>',
)}`;

/** A line break inside a block, as Shift+Enter makes it. */
export const lineBreakBox: BoxClass = {
  createNode: () => ({
    classes: ["editor-box-br"],
    children: [{ type: "image", src: ICON, attributes: { alt: "", width: "18", height: "18" } }, { type: "br" }],
  }),
};

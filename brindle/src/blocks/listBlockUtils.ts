// The public namespace `listBlockUtils`.
export { convertBlockToList } from "./list/convertBlockToList.ts";
export { isAllTypeList } from "./list/listElement.ts";
export { fixBrotherListStart, fixListParent, modifyList } from "./list/pageLists.ts";
export { toMindmap } from "./list/mindmap/Mindmap.ts";

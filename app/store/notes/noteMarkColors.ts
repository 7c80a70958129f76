/** In display order. A note's `markers` holds these keys joined by "*"; "note.mark." and the key is its name. */
export const noteMarkColors = {
  Red: "#FF6F64",
  Orange: "#FFA72B",
  Yellow: "#FFE000",
  Green: "#28D17B",
  Blue: "#89B5FF",
  Purple: "#CB90FD",
  Grey: "#B9BFC8",
};

type NoteMark = keyof typeof noteMarkColors;

/** Another client may have given a note a mark that we don't know. */
export function isNoteMark(name: string): name is NoteMark {
  return Object.hasOwn(noteMarkColors, name);
}

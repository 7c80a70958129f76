/** A deep copy that also has what is painted on its canvases. */
export function cloneAsShown(element: HTMLElement): HTMLElement {
  const copy = element.cloneNode(true) as HTMLElement;
  const blanks = copy.querySelectorAll("canvas");
  element.querySelectorAll("canvas").forEach((canvas, index) => {
    if (canvas.width > 0 && canvas.height > 0) blanks[index]?.getContext("2d")?.drawImage(canvas, 0, 0);
  });
  return copy;
}

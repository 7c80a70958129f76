let decoder: HTMLTextAreaElement | undefined;

/** Resolves character references; markup stays text. Needs a page. */
export function htmlDecode(text: string): string {
  decoder ??= document.createElement("textarea");
  decoder.innerHTML = text;
  return decoder.firstChild?.nodeValue ?? "";
}

let field: HTMLTextAreaElement | undefined;

/** Takes the keys of somebody who has asked for a note, until its editor has loaded or they turn to something else. */
export function catchEarlyKeys(): void {
  const catcher = document.createElement("textarea");
  catcher.style.cssText = "position: fixed; opacity: 0; pointer-events: none";
  catcher.addEventListener("blur", () => {
    if (field === catcher) field = undefined;
    catcher.remove();
  });
  document.body.append(catcher);
  catcher.focus();
  field = catcher;
}

/** What they have typed so far. Call it before the editor takes the focus. */
export function readEarlyText(): string {
  return field?.value ?? "";
}

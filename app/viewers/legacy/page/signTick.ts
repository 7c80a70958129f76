// In a team's note, a ticked box shows who ticked it.
import { query } from "./host.ts";

export const SIGNATURE_CLASS = "orv-ticked-by";
const SIGNATURE_PX = 16;

let avatarUrl = "";

export function setUserAvatar(dataUrl: string): void {
  avatarUrl = dataUrl;
}

/** The picture is part of the note, so that it shows offline and in exports, and outlasts the account. */
export function signTick(box: HTMLInputElement): void {
  const next = box.nextSibling;
  if (next instanceof Element && next.classList.contains(SIGNATURE_CLASS)) next.remove();
  if (!box.checked || !avatarUrl || query.get("isPersonalKb")) return;
  const name = query.get("alias") ?? "";
  const signature = new Image(SIGNATURE_PX, SIGNATURE_PX);
  Object.assign(signature, { className: SIGNATURE_CLASS, src: avatarUrl, alt: name, title: name });
  signature.style.cssText = "margin: 0 4px 0 0; border-radius: 50%; vertical-align: text-bottom";
  box.after(signature);
}

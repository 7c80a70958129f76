import type { CommentData } from "../../../commons/index.ts";
import type { Editor } from "../editor/Editor.ts";
import { setTooltip } from "../ui/tooltipAttributes.ts";
import { createElement, updateText } from "../utils/dom.ts";
import { COMMENT_CLASS } from "./COMMENT_CLASS.ts";

export function createIconButton(
  parent: HTMLElement,
  className: string,
  icon: string,
  label: string,
  onClick: () => void,
): HTMLButtonElement {
  const button = createElement("button", ["editor-text-button", className], parent);
  Object.assign(button, { type: "button", innerHTML: icon, ariaLabel: label, onclick: onClick });
  setTooltip(button, label);
  return button;
}

export function createMoreMenuItem(text: string, icon: string, className: string, onClick: () => void): HTMLElement {
  const button = createElement("button", ["editor-text-button", className]);
  createElement("div", [COMMENT_CLASS.MENU_ITEM_BUTTON_ICON_CONTAINER], button).innerHTML = icon;
  createElement("div", [COMMENT_CLASS.MENU_ITEM_BUTTON_TEXT_CONTAINER], button, text);
  button.onclick = onClick;
  return button;
}

/** Picture, name and time. */
export function createAuthorLine(editor: Editor, comment: CommentData): HTMLElement {
  const line = createElement("div", [COMMENT_CLASS.ITEM_HEAD]);
  const avatarUrl = editor.getUserAvatarUrl(comment.avatarUrl, comment.userId);
  const avatar = createElement(avatarUrl ? "img" : "span", [COMMENT_CLASS.AVATAR], line);
  if (avatarUrl) Object.assign(avatar, { alt: "", src: avatarUrl });
  createElement("span", [COMMENT_CLASS.USERNAME], line, comment.displayName);
  const time = createElement("span", [COMMENT_CLASS.MODIFIED], line, editor.formatDate(comment.modified));
  time.dataset.time = String(comment.modified);
  return line;
}

/** They tell how long ago it was. */
export function redrawCommentTimes(editor: Editor): void {
  for (const time of editor.rootElement.querySelectorAll<HTMLElement>(`.${COMMENT_CLASS.MODIFIED}`))
    updateText(time, editor.formatDate(Number(time.dataset.time)));
}

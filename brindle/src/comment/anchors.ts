// The elements in a note that a thread is attached to: runs of text, whole blocks and pictures.
import { getBlockComments } from "../blocks/blockFields.ts";
import type { Editor } from "../editor/Editor.ts";
import { EDITOR_CLASS } from "../interface/EDITOR_CLASS.ts";

const ATTRIBUTE_PREFIX = "comment-";

export function getAnchorGroupIds(anchor: HTMLElement): string[] {
  const marks = [...anchor.attributes].filter(({ name }) => name.startsWith(ATTRIBUTE_PREFIX));
  return [...marks.map(({ value }) => value), ...(getBlockComments(anchor) ?? [])];
}

/** The anchors of all threads by group id, in the order of the note. One search, however many threads there are. */
export function findAnchors(editor: Editor): Map<string, HTMLElement[]> {
  const anchors = new Map<string, HTMLElement[]>();
  for (const anchor of editor.rootContainer().querySelectorAll<HTMLElement>(`.${EDITOR_CLASS.COMMENT}`)) {
    for (const groupId of getAnchorGroupIds(anchor)) anchors.set(groupId, [...(anchors.get(groupId) ?? []), anchor]);
  }
  return anchors;
}

export function getAllCommentTarget(editor: Editor, groupId: string): HTMLElement[] {
  return findAnchors(editor).get(groupId) ?? [];
}

/** The rules that colour the anchors of one thread. The id comes from the document, so it may hold anything. */
export function getHighlightRules(editor: Editor, groupId: string): string {
  const root = `#${CSS.escape(editor.id)}`;
  const marked = `${root} .comment[${CSS.escape(ATTRIBUTE_PREFIX + groupId)}]`;
  const block = `${root} .comment.${CSS.escape(`editor-comment-${groupId}`)}`;
  const embeds = ".editor-image, .embed-office-card, .editor-embed:not([data-embed-type=image])";
  return `
    ${marked}:not(img), ${block}:not(.embed-block) .text-element > :is(span, a) {
      background-color: var(--editor-comment-text-bg-color) !important;
      border-color: var(--editor-comment-text-border-color-active) !important;
    }
    ${marked}:is(img), ${block} .embed-container :is(${embeds}) {
      outline: 4px solid var(--editor-comment-text-bg-color);
      border-color: var(--editor-comment-text-bg-color);
    }`;
}

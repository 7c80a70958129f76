// The row of template cards under a note that is still empty.
import type { Disposer } from "../../../../base/index.ts";
import { isEmptyDocForAddingTemplate } from "../../../../commons/index.ts";
import { getBlockCount, getLastBlock } from "../../blocks/container/navigation.ts";
import { t } from "../../locale/i18n.ts";
import { createElement, createStyle } from "../../utils/dom.ts";
import type { Editor } from "../Editor.ts";
import { getDocThumbImage } from "../uploads/resourceUrls.ts";
import type { DocTemplatesOptions } from "./DocTemplatesOptions.ts";
import { CHOOSE_TEMPLATE_IMAGE_SRC, CREATE_TEMPLATE_IMAGE_SRC, createCard } from "./templateCards.ts";

const SHOW_DELAY_MS = 50;
const MARK_STYLE_ID = "editor-template-customized-text";

interface Chooser {
  element: HTMLElement;
  row: HTMLElement;
  templateCards: HTMLElement[];
  createCard: HTMLElement;
  chooseCard: HTMLElement;
}

const choosers = new WeakMap<Editor, Chooser>();
const pendingShows = new WeakMap<Editor, Disposer>();

function build(editor: Editor, options: DocTemplatesOptions): Chooser {
  const mark = CSS.escape(options.customizedMarkText ?? t("templates.customizedMark"));
  createStyle(`.editor-main { --${MARK_STYLE_ID}: "${mark}"; }`, MARK_STYLE_ID);

  const element = createElement("div", ["editor-templates"], editor.rootElement);
  // The editor would take these for a click below the text, and move the caret.
  for (const type of ["mousedown", "mouseup", "click", "dblclick"])
    element.addEventListener(type, (event) => event.stopPropagation());
  element.addEventListener("mousedown", (event) => event.preventDefault());
  createElement("div", ["editor-templates-title"], element).textContent = t("templates.title");
  const row = createElement("div", ["editor-templates-cards"], element);

  const { callbacks } = editor;
  const add = (content: Parameters<typeof createCard>[0]) =>
    row.appendChild(
      createCard({
        ...content,
        placeholderSrc: options.placeHolderImageSrc,
        hasTooltip: options.showTemplateTitleAttr,
      }),
    );
  return {
    element,
    row,
    templateCards: (options.templates ?? []).map((template) =>
      add({
        name: template.name,
        classes: [...(template.isStarred ? ["starred"] : []), ...(template.isCustom ? ["customized"] : [])],
        src: getDocThumbImage(editor, template),
        onChoose: () => callbacks.onApplyTemplate?.(editor, template),
      }),
    ),
    createCard: add({
      name: t("templates.create"),
      classes: ["new"],
      src: CREATE_TEMPLATE_IMAGE_SRC,
      onChoose: () => callbacks.onCreateTemplate?.(editor),
    }),
    chooseCard: add({
      name: t("templates.choose"),
      classes: ["more"],
      src: CHOOSE_TEMPLATE_IMAGE_SRC,
      onChoose: () => callbacks.onChooseTemplate?.(editor),
    }),
  };
}

/** None in a hidden tab, where nothing has a width. */
function countCardsPerRow(editor: Editor, { element }: Chooser, card: HTMLElement): number {
  const root = editor.rootContainer();
  if (!card.offsetWidth || getBlockCount(root) === 0) return 0;
  const { marginLeft, marginRight } = getComputedStyle(card);
  const cardWidth = card.offsetWidth + parseFloat(marginLeft) + parseFloat(marginRight);
  return Math.floor(Math.min(getLastBlock(root).offsetWidth, element.offsetWidth) / cardWidth);
}

function showOperator(card: HTMLElement, isShown: boolean | undefined, src: string | undefined): void {
  card.hidden = !isShown;
  const picture = card.querySelector("img");
  // Only once: a picture that fails has been replaced by then.
  if (picture && src && picture.dataset.src !== src) picture.src = picture.dataset.src = src;
}

function layOut(editor: Editor, chooser: Chooser, { showTemplateOperator }: DocTemplatesOptions): void {
  const [first] = chooser.templateCards;
  if (!first) return;
  let places = countCardsPerRow(editor, chooser, first);
  const operators = showTemplateOperator?.(places, first);
  if (operators) {
    showOperator(chooser.createCard, operators.showCreateTemplate, operators.createTemplateImageSrc);
    showOperator(chooser.chooseCard, operators.showChooseTemplate, operators.chooseTemplateImageSrc);
    places -= [operators.showCreateTemplate, operators.showChooseTemplate].filter(Boolean).length;
  }
  for (const [index, card] of chooser.templateCards.entries()) card.hidden = index > 0 && index >= places;
}

function show(editor: Editor, options: DocTemplatesOptions): void {
  const existing = choosers.get(editor);
  const chooser = existing ?? build(editor, options);
  choosers.set(editor, chooser);
  editor.rootElement.classList.add("with-templates");
  layOut(editor, chooser, options);
  if (!existing) editor.callbacks.onTemplateChooserStatusChanged?.(editor, chooser.row, "visible");
}

function hide(editor: Editor): void {
  pendingShows.get(editor)?.();
  const chooser = choosers.get(editor);
  if (!chooser) return;
  choosers.delete(editor);
  chooser.element.remove();
  editor.rootElement.classList.remove("with-templates");
  editor.callbacks.onTemplateChooserStatusChanged?.(editor, null, "hide");
}

/** Called for every key, so it measures nothing unless `reset` asks it to lay the cards out again. */
export function autoShowHideTemplates(editor: Editor, { reset = false } = {}): void {
  const options = editor.options.docTemplates;
  if (!options || !editor.loaded || !editor.doc || editor.isChildEditor()) return;
  const isHidden = options.hideTemplates || (options.hideWhenReadOnly && editor.isReadOnly());
  if (isHidden || !isEmptyDocForAddingTemplate(editor.doc.data())) return hide(editor);
  if (choosers.has(editor) && !reset) return;
  pendingShows.get(editor)?.();
  pendingShows.set(
    editor,
    editor.later(() => show(editor, options), SHOW_DELAY_MS),
  );
}

/** For a host whose templates change while the note is open. */
export function setDocTemplates(editor: Editor, options: DocTemplatesOptions | undefined): void {
  hide(editor);
  editor.options.docTemplates = options;
  autoShowHideTemplates(editor);
}

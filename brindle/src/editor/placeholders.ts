import { i18n } from "../locale/i18n.ts";
import { createStyle } from "../utils/dom.ts";
import type { Editor } from "./Editor.ts";

function toCssString(text: string): string {
  return `"${text.replace(/["\\\n\r\f]/g, (char) => `\\${char.charCodeAt(0).toString(16)} `)}"`;
}

/** The variable holds for all editors of the page; the last to write it wins. */
function writePlaceholder(id: string, text: string | undefined): void {
  if (text === undefined) return;
  const css = `.editor-main { --${id}: ${toCssString(text)}; }`;
  // Even the same sheet again would make the browser match every block of every open note anew.
  if (document.getElementById(id)?.textContent !== css) createStyle(css, id);
}

export function updatePlaceholder(editor: Editor): void {
  writePlaceholder("editor-placeholder", editor.options.placeholder || undefined);
}

export function writePlaceholders(editor: Editor): void {
  const { options } = editor;
  if (options.titleInEditor) {
    writePlaceholder("editor-content-placeholder", options.contentPlaceholder);
    writePlaceholder("editor-title-placeholder", options.titlePlaceholder);
    // Its own, since an untitled template is called differently from the untitled notes that are open beside it.
    if (options.readonlyTitlePlaceholder !== undefined)
      editor.rootElement.style.setProperty(
        "--editor-title-placeholder-readonly",
        toCssString(options.readonlyTitlePlaceholder),
      );
  } else {
    updatePlaceholder(editor);
  }
  if (editor.isChildEditor()) return;
  const { placeholder, placeholderLocal, placeholderWithoutCalendar } = i18n.checkbox;
  const shared = options.disableCalendar ? placeholderWithoutCalendar : placeholder;
  writePlaceholder("editor-checkbox-placeholder", editor.isLocal() || options.markdownOnly ? placeholderLocal : shared);
}

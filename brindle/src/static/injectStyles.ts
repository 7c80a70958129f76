import boxes from "./css/boxes.css?inline";
import code from "./css/code.css?inline";
import collaboration from "./css/collaboration.css?inline";
import controls from "./css/controls.css?inline";
import diagrams from "./css/diagrams.css?inline";
import darkPatch from "./css/editorDarkPatch.css?inline";
import fullscreen from "./css/editorFullscreen.css?inline";
import embeds from "./css/embeds.css?inline";
import lists from "./css/lists.css?inline";
import media from "./css/media.css?inline";
import pictures from "./css/pictures.css?inline";
import surface from "./css/surface.css?inline";
import tables from "./css/tables.css?inline";
import text from "./css/text.css?inline";
import light from "./css/variables.css?inline";
import dark from "./css/variablesDark.css?inline";
import versionMarks from "./css/versionMarks.css?inline";
import { injectStyleSheet } from "./injectStyleSheet.ts";

/** Installs the four sheets of the editing surface. The widgets' own sheets come after them. */
export function injectStyles(): void {
  const autoDark = `@media (prefers-color-scheme: dark) {${dark.replaceAll(".dark-mode", ".auto-dark-mode")}}`;
  injectStyleSheet([light, dark, autoDark].join("\n"));
  injectStyleSheet(
    [
      surface,
      text,
      boxes,
      lists,
      embeds,
      pictures,
      media,
      diagrams,
      tables,
      code,
      controls,
      collaboration,
      versionMarks,
    ].join("\n"),
  );
  injectStyleSheet(darkPatch);
  injectStyleSheet(fullscreen);
}

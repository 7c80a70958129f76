import scale from "tippy.js/animations/scale.css?inline";
import { injectStyleSheet } from "../static/injectStyleSheet.ts";
import autoSuggest from "./css/autoSuggest.css?inline";
import buttonContainer from "./css/buttonContainer.css?inline";
import calendar from "./css/calendar.css?inline";
import calendarBox from "./css/calendarBox.css?inline";
import comment from "./css/comment.css?inline";
import dialog from "./css/dialog.css?inline";
import find from "./css/find.css?inline";
import linkInput from "./css/linkInput.css?inline";
import loading from "./css/loading.css?inline";
import mathjax from "./css/mathjax.css?inline";
import mobileComment from "./css/mobileComment.css?inline";
import orvSvgPainter from "./css/orvSvgPainter.css?inline";
import popover from "./css/popover.css?inline";
import templates from "./css/templates.css?inline";
import tooltip from "./css/tooltip.css?inline";
import version from "./css/version.css?inline";
import { registerSubPopup } from "./item/ItemContainer.ts";
import { Menu } from "./menu/Menu.ts";
import { Toolbar } from "./toolbar/Toolbar.ts";

/** Later sheets win over earlier ones. */
const SHEETS = [
  scale,
  popover,
  buttonContainer,
  tooltip,
  autoSuggest,
  dialog,
  linkInput,
  loading,
  find,
  calendar,
  calendarBox,
  comment,
  mobileComment,
  version,
  templates,
  orvSvgPainter,
  mathjax,
];

/** Once for the page, after the sheets of the editing surface. */
export function installWidgets(): void {
  for (const sheet of SHEETS) injectStyleSheet(sheet);
  registerSubPopup("menu", (...args) => {
    new Menu().createSubMenu(...args);
    return null;
  });
  registerSubPopup("button", (...args) => {
    const toolbar = new Toolbar();
    toolbar.createSubToolbar(...args);
    return toolbar;
  });
}

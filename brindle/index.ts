// The block editor: plain DOM, and no knowledge of the application. It is built into one classic script that publishes
// `src/api.ts` as the global `Brindle`; other folders take only types from here. Start reading at src/editor/Editor.ts.
import "../scripts/polyfills.mjs";
import * as api from "./src/api.ts";
import { registerBoxType } from "./src/blocks/box/boxRegistry.ts";
import { registerBoxTypes } from "./src/blocks/box/registerBoxTypes.ts";
import { registerBlockTypes } from "./src/blocks/registerBlockTypes.ts";
import { fakeCaretBox } from "./src/blocks/remote-caret/fakeCaretBox.ts";
import { EDITOR_VERSION } from "./src/constant/version.ts";
import { reloadWhenShownAgain } from "./src/ot/reloadWhenShownAgain.ts";
import { injectStyles } from "./src/static/injectStyles.ts";
import { installWidgets } from "./src/ui/installWidgets.ts";

export type { WikiLinkItem } from "./src/blocks/box/wikiLinkBox.ts";
export type { EmbedClass } from "./src/blocks/EmbedClass.ts";
export type { SelectionDetail } from "./src/blocks/selection/SelectionDetail.ts";
export type { Editor } from "./src/editor/Editor.ts";
export type { EditorCallbacks } from "./src/editor/EditorCallbacks.ts";
export type { EditorOptions, ScriptAddresses, ThemeMode } from "./src/editor/EditorOptions.ts";
export type { TocEntry } from "./src/editor/toc.ts";
export type { CommandItem } from "./src/interface/CommandItem.ts";
export type { CommandParams, CommandStatus } from "./src/interface/commands.ts";
export type { EditorAuth } from "./src/interface/EditorAuth.ts";
export type { EditorError } from "./src/interface/errors.ts";
export type { MessageTable } from "./src/locale/i18n.ts";
export type { LocalDataUpdate } from "./src/ot/DocContainer.ts";
export type { SetAsideDoc } from "./src/ot/offlineDocs.ts";
export type { VersionRecord } from "./src/ot/service/records.ts";
export type { SuggestItem } from "./src/ui/suggest/SuggestOptions.ts";

type BrindleApi = typeof api;

declare global {
  interface Window {
    /** Missing until the editor's script has run. */
    Brindle: BrindleApi;
    editorVersion: string;
  }
}

registerBlockTypes();
registerBoxTypes();
registerBoxType(api.BOX_TYPE.FAKE_CARET, fakeCaretBox);
injectStyles();
installWidgets();
reloadWhenShownAgain();
window.Brindle = api;
window.editorVersion = EDITOR_VERSION;

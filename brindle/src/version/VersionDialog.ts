import type { DocData } from "../../../commons/index.ts";
import { editorScrollTopObserver } from "../core/EditorScrollTopObserver.ts";
import type { Editor } from "../editor/Editor.ts";
import type { EditorOptions } from "../editor/EditorOptions.ts";
import { getInnerCallbacks } from "../editor/innerCallbacks.ts";
import { EDITOR_CLASS } from "../interface/EDITOR_CLASS.ts";
import type { ModalDialog } from "../interface/widgets.ts";
import { t } from "../locale/i18n.ts";
import type { OpRecord, VersionRecord } from "../ot/service/records.ts";
import { Dialog } from "../ui/dialog/Dialog.ts";
import { createElement } from "../utils/dom.ts";
import { Icons } from "../utils/icons.ts";
import { createVersionItem } from "./createVersionItem.ts";

const PREVIEW_FILES = ["pdf", "doc", "docx", "xls", "xlsx", "ppt", "pptx"];

export interface VersionOptions {
  groupVersions?: boolean;
  /** Names who made a version, not all who wrote in it. */
  useCreatedBy?: boolean;
  hideActions?: boolean;
  /** For a host that knows its user may only read, whatever the editor was told. */
  disableRevert?: boolean;
  /** Leaves out the edits that no version holds yet. */
  hideNonVersionedOps?: boolean;
  /** No marks of what changed. */
  hideOps?: boolean;
  initSelectedVersion?: number | string;
  /** For the editor that shows a version. */
  syncFromEditorOptions?: EditorOptions;
  onVersionsLoaded?(editor: Editor, versions: VersionRecord[]): void;
  onWillChangeVersion?(
    editor: Editor,
    version: VersionRecord,
    isFirst: boolean,
    isLast: boolean,
  ): { hideOps?: boolean } | void;
  onVersionChanged?(editor: Editor, viewer: Editor, version: VersionRecord, isFirst: boolean, isLast: boolean): void;
}

interface Entry {
  record: VersionRecord;
  element: HTMLElement;
  /** The version that it is compared with; 0 for the oldest. */
  base: number;
}

/** A note's versions in a list, and the chosen one with its changes marked. */
export class VersionDialog {
  private readonly root = createElement("div", ["version-dialog"]);
  private readonly actions: HTMLElement;
  private readonly playButton: HTMLButtonElement;
  private readonly revertButton: HTMLButtonElement;
  private readonly message: HTMLElement;
  private readonly viewerHost: HTMLElement;
  private readonly header: HTMLElement;
  private readonly list: HTMLElement;
  /** Those of one `show` hold for the next ones too. */
  private options: VersionOptions = {};
  private dialog: ModalDialog | null = null;
  private entries: Entry[] = [];
  private selected: Entry | undefined;
  private viewer: Editor | null = null;
  /** Grows with each thing asked for. An answer that finds another value here has been overtaken. */
  private turn = 0;

  constructor(private readonly editor: Editor) {
    const side = createElement("div", ["version-dialog-note-viewer"], this.root);
    this.actions = createElement("div", ["version-dialog-action-container"], side);
    this.addButton(["dialog-text-button"], t("version.goBack"), Icons.arrowLeftIcon).onclick = () => this.hide();
    this.playButton = this.addButton(
      ["dialog-version-button", "version-play"],
      t("version.play"),
      Icons.playVersionIcon,
    );
    this.playButton.onclick = () => void this.showSelected(true);
    this.revertButton = this.addButton(["dialog-version-button", "version-revert"], t("version.revertVersion"));
    this.revertButton.onclick = () => void this.revert();
    this.message = Object.assign(createElement("div", ["version-dialog-message"], side), { role: "alert" });
    this.viewerHost = createElement("div", ["version-dialog-editor"], side);

    const pane = createElement("div", ["version-dialog-versions-list"], this.root);
    this.header = createElement("div", ["version-dialog-list-header"], pane);
    this.list = Object.assign(createElement("div", ["version-dialog-list"], pane), { role: "listbox", tabIndex: 0 });
    this.list.onkeydown = (event) => this.handleListKey(event);
    editor.own(() => this.hide());
  }

  /** Without a container it fills the window. */
  show(container: HTMLElement | null, options: VersionOptions = {}): void {
    this.hide();
    this.options = { ...this.options, ...options };
    this.actions.classList.toggle(EDITOR_CLASS.HIDDEN, Boolean(this.options.hideActions));
    if (container) {
      container.append(this.root);
    } else {
      this.dialog = this.editor.showDialog({
        type: "dialog",
        content: this.root,
        label: t("version.title"),
        mainClass: Dialog.MAIN_FULL_SCREEN_CLASS,
        contentClass: Dialog.CONTENT_FULL_SCREEN_CLASS,
        onHidden: () => this.hide(),
      });
    }
    void this.loadList();
  }

  hide(): void {
    const { dialog } = this;
    this.dialog = null;
    this.beginTurn();
    dialog?.hide();
    this.root.remove();
  }

  getCurrentVersion(): VersionRecord | undefined {
    return this.selected?.record;
  }

  showVersion(version: number | string): void {
    this.select(this.entries.find(({ record }) => record.version === Number(version)));
  }

  setShowOps(show: boolean): void {
    this.options.hideOps = !show;
    void this.showSelected(false);
  }

  private addButton(classes: string[], text: string, icon?: string): HTMLButtonElement {
    const button = Object.assign(createElement("button", classes, this.actions), { type: "button" });
    if (icon) createElement("span", ["dialog-button-icon"], button).innerHTML = icon;
    createElement("span", ["dialog-button-text"], button, text);
    return button;
  }

  /** Clears the viewer. Answers a test of whether nothing else has been asked for since. */
  private beginTurn(): () => boolean {
    if (this.viewer) {
      this.viewer.destroy();
      // It measures against the scroller of the editor that was made last.
      if (this.editor.isValid()) editorScrollTopObserver.init(this.editor);
    }
    this.viewer = this.editor.versionEditor = null;
    this.message.textContent = "";
    const turn = ++this.turn;
    return () => turn === this.turn;
  }

  private report(error: unknown, textId: string): void {
    console.error(error);
    this.message.textContent = t(textId);
  }

  private async loadList(): Promise<void> {
    const { editor, options } = this;
    const isCurrent = this.beginTurn();
    this.showList([]);
    // Nobody knows yet how many there are.
    this.header.textContent = "";
    try {
      const all = await editor.getVersions(options);
      if (!isCurrent()) return;
      const versions = options.hideNonVersionedOps ? all.filter(({ version }) => version !== -1) : all;
      options.onVersionsLoaded?.(editor, versions);
      this.showList(versions);
      if (options.initSelectedVersion) this.showVersion(options.initSelectedVersion);
      else this.select(this.entries[0]);
    } catch (error) {
      if (isCurrent()) this.report(error, "version.loadFailed");
    }
  }

  private showList(versions: VersionRecord[]): void {
    const all = versions.flatMap((head) => [head, ...(head.minorVersions ?? [])]);
    this.entries = all.map((record, index) => {
      const element = createVersionItem(this.editor, record, all, this.options.useCreatedBy);
      element.classList.toggle("child", !versions.includes(record));
      // A head stands for all the minor versions under it.
      const base = all[index + 1 + (record.minorVersions?.length ?? 0)]?.version ?? 0;
      const entry = { record, element, base };
      element.onclick = () => this.select(entry);
      return entry;
    });
    this.selected = undefined;
    this.playButton.disabled = this.revertButton.disabled = true;
    this.header.textContent = this.list.ariaLabel = t("version.versionList", { count: versions.length });
    this.list.replaceChildren(...this.entries.map(({ element }) => element));
  }

  private handleListKey(event: KeyboardEvent): void {
    const step = { ArrowUp: -1, ArrowDown: 1 }[event.key];
    if (!step || !this.selected) return;
    event.preventDefault();
    this.select(this.entries[this.entries.indexOf(this.selected) + step]);
    this.selected.element.focus();
  }

  private select(entry: Entry | undefined): void {
    if (!entry || entry === this.selected) return;
    this.selected = entry;
    for (const { element } of this.entries)
      element.ariaSelected = String(element.classList.toggle(EDITOR_CLASS.ACTIVE, element === entry.element));
    void this.showSelected(false);
  }

  private async showSelected(playOps: boolean): Promise<void> {
    const { editor, options, selected } = this;
    if (!selected) return;
    const isCurrent = this.beginTurn();
    const { record, base } = selected;
    const [isFirst, isLast] = [selected === this.entries[0], selected === this.entries.at(-1)];
    this.playButton.disabled = isFirst;
    this.revertButton.disabled = isFirst || !editor.isWritable() || Boolean(options.disableRevert);
    const hideOps = options.onWillChangeVersion?.(editor, record, isFirst, isLast)?.hideOps || options.hideOps;
    try {
      const { doc, ops } = hideOps
        ? { doc: await editor.getVersion(record.version), ops: [] }
        : await editor.getVersionOps(record.version, base);
      const onLoad = (viewer: Editor) => {
        editor.versionEditor = viewer;
        options.onVersionChanged?.(editor, viewer, record, isFirst, isLast);
      };
      if (isCurrent()) this.viewer = this.createViewer(doc, ops, playOps, onLoad);
    } catch (error) {
      if (isCurrent()) this.report(error, "version.loadFailed");
    }
  }

  private createViewer(doc: DocData, ops: OpRecord[], playOps: boolean, onLoad: (viewer: Editor) => void): Editor {
    const { editor } = this;
    const { colors, selectionColors, lang, serverUrl, custom, cdn, titleInEditor } = editor.options;
    return editor.createReader(this.viewerHost, {
      playOps,
      ...this.options.syncFromEditorOptions,
      colors,
      selectionColors,
      lang,
      serverUrl,
      custom,
      cdn,
      titleInEditor,
      themeMode: editor.themeMode,
      isHistory: true,
      initLocalData: doc,
      initLocalDataOps: ops,
      hideComments: true,
      previewFiles: PREVIEW_FILES,
      tableExtendBoundary: { enable: false },
      callbacks: { ...getInnerCallbacks(editor), onLoad },
    });
  }

  private async revert(): Promise<void> {
    const { selected, turn } = this;
    if (!selected) return;
    this.revertButton.disabled = true;
    try {
      await this.editor.revertVersion(selected.record.version);
      this.hide();
    } catch (error) {
      this.report(error, "version.revertFailed");
      if (turn === this.turn) this.revertButton.disabled = false;
    }
  }
}

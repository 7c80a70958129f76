import { matchLanguage } from "../../../base/index.ts";
import styles from "./drawnFileDialog.css?inline";
import allTexts from "./fileDialogTexts.json";
import type { FileDialogRequest, FolderListing, PathFacts } from "./pageProtocol.ts";

/** The main process's view of the disk. */
export interface Disk {
  listFolder(path: string): Promise<FolderListing>;
  describePath(folder: string, typed: string): Promise<PathFacts>;
}

/** The page below must not take these for its own shortcuts, or for clicks beside its menus. */
const KEPT_EVENTS = ["keydown", "keyup", "pointerdown", "mousedown", "mouseup", "click", "paste", "copy", "cut"];

function create<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  properties: Partial<HTMLElementTagNameMap[Tag]>,
  ...children: (Node | string)[]
): HTMLElementTagNameMap[Tag] {
  const element = Object.assign(document.createElement(tag), properties);
  element.append(...children);
  return element;
}

/**
 * Chromium's own file dialogs tell no paths, so the page draws one: a modal layer that the page's styles don't reach.
 * A whole path may be typed as the name.
 */
export class DrawnFileDialog {
  private readonly texts = allTexts[matchLanguage(window.orvApp.settings.getLanguage())];
  private readonly dialog = create("dialog", { className: "file-dialog" });
  private readonly places = create("nav", {});
  private readonly folderLine = create("output", {});
  private readonly list = create("select", { size: 12, ariaLabel: this.texts.files });
  private readonly nameField = create("input", { ariaLabel: this.texts.name, placeholder: this.texts.name });
  private readonly notice = create("p", { role: "alert" });
  private readonly confirmButton = create("button", { className: "primary", onclick: () => void this.confirm() });
  private folder: string;
  /** The existing file that the person has been warned of. */
  private pathToReplace: string | undefined;
  private chosen: string[] = [];

  constructor(
    private readonly request: FileDialogRequest,
    private readonly disk: Disk,
  ) {
    this.folder = request.folder;
  }

  /** Resolves with the chosen paths; with none when the person cancels. */
  async show(): Promise<string[]> {
    const host = document.body.appendChild(document.createElement("div"));
    for (const type of KEPT_EVENTS) host.addEventListener(type, (event) => event.stopPropagation());
    const root = host.attachShadow({ mode: "open" });
    const sheet = new CSSStyleSheet();
    sheet.replaceSync(styles);
    root.adoptedStyleSheets = [sheet];
    root.append(this.dialog);
    this.build();
    const closed = new Promise((resolve) => this.dialog.addEventListener("close", resolve));
    await this.enter(this.folder);
    this.dialog.showModal();
    const { name, mode } = this.request;
    (mode === "save" ? this.nameField : this.list).focus();
    this.nameField.setSelectionRange(0, name.replace(/\.[^.]*$/, "").length);
    await closed;
    host.remove();
    return this.chosen;
  }

  private build(): void {
    const { dialog, texts, list, nameField, request } = this;
    dialog.ariaLabel = request.mode === "save" ? texts.saveTitle : texts.openTitle;
    dialog.classList.toggle("dark", getComputedStyle(document.documentElement).colorScheme === "dark");
    list.multiple = request.multiple;
    nameField.value = request.name;
    nameField.spellcheck = false;
    const up = create("button", { ariaLabel: texts.up, title: texts.up, onclick: () => void this.activate("..") }, "↑");
    const cancel = create("button", { onclick: () => dialog.close() }, texts.cancel);
    dialog.append(
      create("h2", {}, dialog.ariaLabel),
      create("header", {}, up, this.folderLine),
      create("main", {}, this.places, list),
      nameField,
      create("footer", {}, this.notice, cancel, this.confirmButton),
    );
    nameField.addEventListener("input", () => {
      list.selectedIndex = -1;
      this.tell("");
    });
    list.addEventListener("change", () => {
      const files = this.selectedNames(".file");
      if (files.length > 0) nameField.value = files.join(", ");
      this.tell("");
    });
    list.addEventListener("dblclick", () => void this.confirm());
    for (const field of [list, nameField] as HTMLElement[]) {
      field.addEventListener("keydown", (event) => {
        if (event.key !== "Enter" || event.isComposing || event.repeat) return;
        event.preventDefault();
        void this.confirm();
      });
    }
  }

  private selectedNames(selector: string): string[] {
    return [...this.list.selectedOptions].filter((option) => option.matches(selector)).map(({ value }) => value);
  }

  private tell(notice: string, pathToReplace?: string): void {
    this.notice.textContent = notice;
    this.pathToReplace = pathToReplace;
    this.confirmButton.textContent = this.texts[pathToReplace ? "replace" : this.request.mode];
  }

  private hasWantedEnding(name: string): boolean {
    const { extensions } = this.request;
    return extensions.length === 0 || extensions.some((ext) => name.toLowerCase().endsWith(`.${ext}`));
  }

  private async enter(folder: string): Promise<void> {
    const listing = await this.disk.listFolder(folder).catch(() => undefined);
    if (!listing) return this.tell(this.texts.unreadable);
    this.folder = this.folderLine.value = this.folderLine.title = listing.path;
    this.places.replaceChildren(
      ...listing.places.map(({ name, path }) =>
        create("button", { ariaCurrent: String(path === listing.path), onclick: () => void this.enter(path) }, name),
      ),
    );
    this.list.replaceChildren();
    for (const { name, isFolder } of listing.entries) {
      if (!isFolder && !this.hasWantedEnding(name)) continue;
      this.list.append(create("option", { value: name, className: isFolder ? "folder" : "file" }, name));
    }
    if (this.list.length === 0) this.list.append(create("option", { disabled: true }, this.texts.empty));
    if (this.request.mode === "open") this.nameField.value = "";
    this.tell("");
  }

  private async confirm(): Promise<void> {
    const files = this.selectedNames(".file").map((name) => `./${name}`);
    if (files.length > 1) {
      const facts = await Promise.all(files.map((name) => this.disk.describePath(this.folder, name)));
      return this.finish(facts.map(({ path }) => path));
    }
    const [folder] = this.selectedNames(".folder");
    const typed = files[0] ?? (folder === undefined ? this.nameField.value.trim() : `./${folder}`);
    if (typed) await this.activate(typed);
  }

  private async activate(typed: string): Promise<void> {
    const { mode, extensions, name } = this.request;
    let { path, kind } = await this.disk.describePath(this.folder, typed);
    if (kind === "folder") {
      // An open dialog's field goes empty together with the old list, in which a selection would be lost.
      if (mode === "save" && typed === this.nameField.value.trim()) this.nameField.value = name;
      return this.enter(path);
    }
    if (mode === "save" && !this.hasWantedEnding(path)) {
      ({ path, kind } = await this.disk.describePath(this.folder, `${path}.${extensions[0]}`));
    }
    if (kind !== "file" && !(kind === "new" && mode === "save")) this.tell(this.texts.missing);
    else if (mode === "save" && kind === "file" && path !== this.pathToReplace) this.tell(this.texts.exists, path);
    else this.finish([path]);
  }

  private finish(paths: string[]): void {
    this.chosen = paths;
    this.dialog.close();
  }
}

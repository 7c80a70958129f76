// Runs the diagram editor, a page of another site, in a frame, and talks to it in JSON texts.
import { Owner } from "../../../../../base/index.ts";
import { fromBase64 } from "../../../../../commons/index.ts";
import type { Editor } from "../../../editor/Editor.ts";
import { getEditor, hideCurrentPopover } from "../../../editor/registry.ts";
import { EDITOR_CLASS } from "../../../interface/EDITOR_CLASS.ts";
import { t } from "../../../locale/i18n.ts";
import { createElement } from "../../../utils/dom.ts";
import { downloadSvgToString } from "../../../utils/download-object.ts";
import { readDraft } from "./drafts.ts";
import { saveDiagramSvg } from "./saveDiagramSvg.ts";

const AUTO_SAVE_MS = 30_000;
/** A frame does not tell when its page cannot be reached. */
const OPENING_PATIENCE_MS = 30_000;
const FRAME_CHECK_MS = 250;
const CONTAINER_CLASS = "editor-drawio-iframe-container";
const LANGUAGES: Record<string, string | undefined> = { "zh-CN": "zh", "zh-TW": "zh-tw" };
const EXPORT_REQUEST = { action: "export", format: "xmlsvg", spin: "Saving graph" };

interface FrameMessage {
  event?: unknown;
  /** A data address of the picture. */
  data?: unknown;
  /** The request that it answers. */
  message?: { autoSave?: unknown };
}

/** From the start of an edit, in any editor of the page, until the diagram editor is ready. */
let opening: DiagramEdit | null = null;

function getDiagramEditorUrl(address: string, lang = ""): URL {
  const language = LANGUAGES[lang] ? `&lang=${LANGUAGES[lang]}` : "";
  return new URL(
    `${address}${address.includes("?") ? "&" : "?"}spin=1&proto=json&configure=1${language}`,
    location.href,
  );
}

function parseMessage(text: unknown): FrameMessage {
  try {
    return Object(JSON.parse(typeof text === "string" ? text : "")) as FrameMessage;
  } catch {
    // The page also talks about things that are not ours.
    return {};
  }
}

function tell(editor: Editor, textId: string): void {
  editor.showDialog({ type: "confirm", title: t("blocks.uml"), text: t(textId) });
}

/** One edit of one diagram. It holds the block, and ends by its disposal. */
class DiagramEdit extends Owner {
  private readonly editor: Editor;
  private frame: HTMLIFrameElement | undefined;
  private source = "";
  private isSaved = false;

  constructor(
    private readonly block: HTMLElement,
    private readonly url: URL,
    isNew: boolean,
  ) {
    super();
    this.editor = getEditor(block);
    if (isNew) this.own(() => this.isSaved || this.removeBlock());
  }

  async start(): Promise<void> {
    const { editor, block } = this;
    this.own(() => opening === this && (opening = null));
    this.own(editor.later(() => opening === this && this.fail("drawio.noAnswer"), OPENING_PATIENCE_MS));
    // A host's dialog can close without a word.
    this.every(FRAME_CHECK_MS, () => (!editor.isValid() || this.frame?.isConnected === false) && this.dispose());
    editor.callbacks.onBeginInitDrawIo?.(editor, block);
    editor.exclusiveBlock(block);
    this.own(() => editor.unexclusiveBlock(block));
    hideCurrentPopover();

    const source = await this.readSource();
    if (this.disposed) return;
    // Opened empty instead, the first autosave would replace the diagram.
    if (source === null) return this.fail("drawio.notLoaded");
    this.source = source;
    const frame = await this.openFrame();
    if (this.disposed) return;
    const listener = (event: MessageEvent) => {
      if (event.source === frame.contentWindow && event.origin === this.url.origin)
        this.handle(parseMessage(event.data));
    };
    window.addEventListener("message", listener);
    this.own(() => window.removeEventListener("message", listener));
    this.frame = frame;
    frame.src = this.url.href;
  }

  fail(textId: string): void {
    this.dispose();
    if (this.editor.isValid()) tell(this.editor, textId);
  }

  private removeBlock(): void {
    const block = this.editor.isValid() && this.editor.getBlockById(this.block.id);
    if (block && this.editor.isBlockWritable(block)) this.editor.deleteBlock(block, { localAction: true });
  }

  /** Null when there is a stored diagram that cannot be had. */
  private async readSource(): Promise<string | null> {
    const { editor, block } = this;
    const { src, xml, xmlSvg } = editor.getEmbedBlockEmbedData(block) as Record<string, string | undefined>;
    const draft = await readDraft(editor, block.id);
    if (draft || !src) return draft || xmlSvg || xml || "";
    return downloadSvgToString(editor, editor.buildResourceUrl(src));
  }

  private async openFrame(): Promise<HTMLIFrameElement> {
    const { editor } = this;
    const { onCreateDrawIoFrame, onCloseDrawIoFrame } = editor.callbacks;
    if (onCreateDrawIoFrame) {
      const frame = await onCreateDrawIoFrame(editor);
      this.own(() => frame.isConnected && onCloseDrawIoFrame?.(editor, frame));
      return frame;
    }
    const container = createElement("div", [CONTAINER_CLASS, "loading"], document.body);
    Object.assign(container, { tabIndex: -1 }).dataset.placeholder = t("drawio.loading");
    container.addEventListener("keydown", (event) => event.key === "Escape" && this.dispose());
    container.focus();
    document.body.classList.add(EDITOR_CLASS.SHOW_FULL_SCREEN_IFRAME);
    this.own(() => {
      container.remove();
      document.body.classList.remove(EDITOR_CLASS.SHOW_FULL_SCREEN_IFRAME);
    });
    return Object.assign(createElement("iframe", ["editor-drawio-iframe"], container), { title: t("blocks.uml") });
  }

  private handle({ event, data, message }: FrameMessage): void {
    if (event === "configure") {
      this.post({ action: "configure", config: { defaultFonts: ["Humor Sans", "Helvetica", "Times New Roman"] } });
    } else if (event === "init") {
      this.handleReady();
    } else if (event === "save") {
      this.post(EXPORT_REQUEST);
    } else if (event === "export" && typeof data === "string") {
      this.source = fromBase64(data.slice(data.indexOf(",") + 1));
      this.isSaved = true;
      void saveDiagramSvg(this.editor, this.block.id, this.source);
      if (!message?.autoSave) this.dispose();
    } else if (event === "exit") {
      this.dispose();
    }
  }

  /** Comes again when the page reloads. */
  private handleReady(): void {
    const { editor, frame } = this;
    this.post({ action: "load", saveAndExit: 1, noSaveBtn: 1, noExitBtn: 0, xml: this.source });
    if (opening !== this) return;
    opening = null;
    editor.callbacks.onEndInitDrawIo?.(editor, this.block);
    frame?.closest(`.${CONTAINER_CLASS}`)?.classList.remove("loading");
    frame?.focus();
    this.every(AUTO_SAVE_MS, () => this.post({ ...EXPORT_REQUEST, autoSave: true }));
  }

  private post(request: object): void {
    this.frame?.contentWindow?.postMessage(JSON.stringify(request), this.url.origin);
  }

  private every(periodMs: number, work: () => unknown): void {
    const timer = setInterval(work, periodMs);
    this.own(() => clearInterval(timer));
  }
}

/** The host names it in `cdn.drawioIframe`. There is none by default: it gets to read the diagrams. */
export function hasDiagramEditor({ options }: Editor): boolean {
  return Boolean(options.cdn?.drawioIframe);
}

/** A new diagram goes again when the edit ends without a save. */
export function editDiagram(block: HTMLElement, isNew = false): void {
  const editor = getEditor(block);
  const { cdn, lang } = editor.options;
  if (opening || !editor.isBlockWritable(block)) return;
  if (!cdn?.drawioIframe) return tell(editor, "drawio.noEditor");
  const edit = (opening = new DiagramEdit(block, getDiagramEditorUrl(cdn.drawioIframe, lang), isNew));
  edit.start().catch((error: unknown) => {
    console.error(error);
    edit.fail("drawio.notLoaded");
  });
}

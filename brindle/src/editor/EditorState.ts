import { debounce, type DebouncedFunction } from "es-toolkit";
import { type Disposer, Emitter, Owner } from "../../../base/index.ts";
import type { BoxData, TextAttributes } from "../../../commons/index.ts";
import type { OldLink } from "../blocks/link/typedLabel.ts";
import type { SelectionDetail } from "../blocks/selection/SelectionDetail.ts";
import type { DocContainer } from "../ot/DocContainer.ts";
import type { CompositionLock } from "./compositionLock.ts";
import type { Editor } from "./Editor.ts";
import type { Point, StampedEvent } from "./events/inputEvents.ts";
import type { OwnSelection } from "./ownSelection.ts";
import type { SelectionState } from "./SelectionState.ts";
import type { TocEntry } from "./toc.ts";
import type { CommentsContainer } from "../comment/CommentsContainer.ts";
import type { VersionDialog } from "../version/VersionDialog.ts";

export interface EditorEvents {
  resize: [entry: ResizeObserverEntry];
  themeModeChange: [editor: Editor];
  /** The outline is built only when somebody reads it. */
  tocChange: [editor: Editor, readToc: () => TocEntry[]];
  /** The anchor of a popup has left the page. */
  elementRemove: [anchor: Element];
}

/** What an editor remembers between two events, and the timers and listeners that end with it. */
export class EditorState {
  readonly resources = new Owner();
  readonly events = new Emitter<EditorEvents>();
  readonly mediaQueryList = window.matchMedia("(prefers-color-scheme: dark)");

  /** Null until a document is open, and again during a reload. */
  doc: DocContainer | null = null;
  /** Names the load that is running or has finished. A load that finds another value here has been overtaken. */
  currentLoad: symbol | null = null;
  /** The document is on the page. */
  loaded = false;
  /** There are changes that no service has confirmed. A local document stays dirty. */
  dirty = false;
  /** The host's read-only switch. `isReadOnly` also asks the permission. */
  readonly = false;
  /** The service has refused this user's edits for good, whatever `auth` says. */
  isWriteForbidden = false;
  /** The switch as it was; null outside full screen. */
  readonlyBeforeFullscreen: boolean | null = null;
  offline = false;
  /** With `disableRealTime` a reader's page has fallen behind the document. */
  missedRemoteOps = false;
  /** By box id. A box's element carries only the id. */
  readonly boxDataMap = new Map<string, BoxData>();
  readonly unlockedBlocksByPassword = new Set<string>();

  focusedBlock: HTMLElement | null = null;
  focusedImage: HTMLImageElement | null = null;
  entireSelectedBlock: HTMLElement | null = null;
  /** The page's selection that stands for that block. */
  entireBlockSelection: OwnSelection | null = null;
  lastSelectionDetail: SelectionDetail | null = null;
  lastSelectionState: SelectionState | null = null;
  /** Selection changes are ignored while it is above 0. */
  updateSelectionCounter = 0;
  /** Styles for the text that is typed next. */
  waitingCommand: TextAttributes | null = null;
  /** The link that text was last typed over. */
  oldLink: OldLink | null = null;

  hoverBlock: HTMLElement | null = null;
  hoverComplexBlock: HTMLElement | null = null;
  hoverImage: HTMLImageElement | null = null;
  lastEvent: StampedEvent | null = null;
  /** In ms since 1970. */
  lastEventDateTime = 0;
  lastPosition: Point = { x: -1, y: -1 };
  /** Safari only: the selection while the right button is down. */
  rangeFromMouseDown: Range | null = null;
  /** The selection for which the context menu was opened. */
  contextMenuSelection: OwnSelection | null = null;
  mouseDown = false;
  /** The last press, if it has begun a selection or moved an end of one. */
  selectingPress: MouseEvent | null = null;
  /** Tab has brought the focus here, and since then no other key and no press has been in the note. */
  isPassedByTab = false;
  /** Escape has led back from a comment, and since then no press and no key but commands have been in the note. */
  isBackFromComment = false;
  /** The user has scrolled since the last press, so the view stays where it is. */
  mouseWheeled = false;
  /** Since this user's caret was last sent to the others. */
  keyPressed = false;
  /** A block is being dragged by its handle. */
  dragging = false;
  linkDialogShow = false;
  /** Made when the note first has a comment. */
  commentsContainer: CommentsContainer | null = null;
  /** Made when the history is first opened. */
  versionDialog: VersionDialog | null = null;
  /** The read-only editor in which the history shows a version, once it has loaded. */
  versionEditor: Editor | null = null;

  /** An input method is composing. */
  compositing = false;
  readonly compositionData: {
    block: HTMLElement | null;
    complexBlock: HTMLElement | null;
    endTime: number | null;
    /** What the browser has announced and the editor has not done yet. */
    phase: "starting" | "ended" | null;
  } = { block: null, complexBlock: null, endTime: null, phase: null };
  compositionLockData: CompositionLock | null = null;
  applyingRemoteOpsForComposition = false;

  private readonly timers = new Set<number>();

  constructor() {
    this.own(() => this.timers.forEach((timer) => window.clearTimeout(timer)));
  }

  /** Runs the disposer when the editor is destroyed. */
  own(disposer: Disposer): void {
    this.resources.own(disposer);
  }

  /** A timer that does not outlive the editor. */
  later(work: () => unknown, delayMs = 0): Disposer {
    if (this.resources.disposed) return () => {};
    const timer = window.setTimeout(() => {
      this.timers.delete(timer);
      work();
    }, delayMs);
    this.timers.add(timer);
    return () => {
      this.timers.delete(timer);
      window.clearTimeout(timer);
    };
  }

  /** Work that waits for a pause in its calls, and does not outlive the editor. */
  debounced(work: () => void, delayMs: number): DebouncedFunction<() => void> {
    const ended = new AbortController();
    this.own(() => ended.abort());
    return debounce(work, delayMs, { signal: ended.signal });
  }
}

// All that the page of a legacy note and the view around it say to each other: each message's type with its data.
import type { NoteCommandStatus } from "../../../store/slices/NoteViewsSlice.ts";
import type { Typing } from "../../../uikit/inputs/typeInto.ts";

type Nothing = Record<string, never>;

/** A picture that is fetched from `src` and stored with the note; in the answer `src` is its path, or "". */
export interface KeyedPicture {
  key: string;
  src: string;
}

export interface CommandParams {
  color?: string;
  colorName?: string;
  cols?: number;
  rows?: number;
  images?: string[] | KeyedPicture[];
  attachments?: { attGuid: string; name: string }[];
}

export interface PageHeading {
  blockId: string;
  text: string;
  level: number;
  type: "text";
  children: PageHeading[];
}

export interface PageContent {
  html: string;
  text: string;
}

export interface ToPage {
  setReadOnly: { readOnly: boolean; needEditorFocus: boolean };
  /** In pixels. */
  setParagraphSpacing: number;
  setThemeMode: "auto" | "light" | "dark";
  setDarkMode: Nothing;
  closeDarkMode: Nothing;
  changeAutoEditByDblclick: { autoEditByDblclick: boolean };
  /** A data URL. */
  setUserAvatar: string;
  /** From an application that was open already when the server was updated. */
  setHotkeys: { hotkeys: string[] };
  find: { keyword: string };
  findNext: { keyword: string };
  replace: { keyword: string; replaceContent: string };
  replaceAll: { keyword: string; replaceContent: string };
  closeFind: Nothing;
  selectAll: Nothing;
  focus: { isSelectStart: boolean; restoreScrollbar: boolean };
  executeCommand: { command: string; params?: CommandParams };
  showMindMap: { isShowMindMap: boolean; title: string };
  copy: Nothing;
  cut: Nothing;
  paste: Nothing;
  /** The content that had this id has been stored. */
  setUnModified: { saveHtmlId: number };
  /** Shows other markup, such as an old version, in the note's place. */
  htmlViewer: { documentBody: string };
}

/** The requests, with their answers. Only "scrollToTitle" has data: a heading's id. */
export interface PageAnswers {
  /** Empty while there is nothing to store. */
  getContentHtml: Partial<PageContent>;
  getContentText: { text: string };
  getSaveHtmlId: number;
  getMarkdownSrc: string;
  /** The heading's distance from the top of the page. */
  scrollToTitle: number;
}

export interface FromPage {
  OrvDocumentInitialized: { isReadOnly: boolean };
  getReadOnlyStatus: undefined;
  NoteModified: undefined;
  NoteStatusChanged: NoteCommandStatus;
  NoteUpdateToc: PageHeading[];
  NoteUploadImages: File[];
  NoteUploadImage: undefined;
  NoteUploadImagesBySrc: KeyedPicture[];
  NoteOpenUrl: { href: string; metaKey: boolean; ctrlKey: boolean };
  setTitleFocus: undefined;
  Hotkeys: { key: string; event: KeyboardEventInit };
  DblclickEditor: undefined;
  DbClickImage: { images: string[]; index: number };
  ContextMenuEditor: { clientX: number; clientY: number; isCanCopy: boolean; img?: { src: string } };
}

export type Handlers<Messages> = { [Type in keyof Messages]: (data: Messages[Type]) => unknown };

/**
 * The page's window. A view that is going away can't wait for an answer, so it asks for the last state directly. Nor may
 * anything be typed between the reading of the page and its replacement.
 */
export type PageWindow = Window & {
  notePage?: {
    /** Those that it passes on, as in "ctrl+shift+f" or "command+e". */
    hotkeys: string[];
    /** Ends with the word that an input method is composing. */
    readonly openWord: Promise<void> | undefined;
    readUnsaved(): PageContent | undefined;
    /** Takes a page over that has been made safe. */
    show(html: string, isStored: boolean): void;
    begin(typing: Typing, takesFocus: boolean): void;
    focus(atStart: boolean): void;
    switchMode(readOnly: boolean, takesFocus: boolean): void;
    takeBack(direction: "undo" | "redo"): void;
  };
};

/** Runs the handler of a message's type, if there is one. */
export function dispatch<Messages>(
  handlers: Handlers<Messages>,
  { type, data }: { type: string; data?: unknown },
): unknown {
  return Object.hasOwn(handlers, type) ? handlers[type as keyof Messages](data as Messages[keyof Messages]) : undefined;
}

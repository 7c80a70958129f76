import { createContext, useContext } from "react";
import type { CommandParams, Editor, EditorAuth, VersionRecord } from "../../brindle/index.ts";
import type { StyleCommandName } from "./executeStyleCommand.ts";

/** What the tools beside a note can ask of whichever view shows it. */
export interface NoteViewerHandle {
  isReadOnly(): boolean;
  /** Editing begins only for somebody who may edit the note. */
  setReadOnly(readonly: boolean): void;
  focus(): void;
  reload(): void;
  executeCommand(name: StyleCommandName, params?: CommandParams): void;
  setFocusMode(on: boolean): void;
  setTypewriterMode(on: boolean): void;
  /** Scrolls the heading with this element id to the top. */
  scrollToTitle(id: string): void;
  /** Only the view of an outline note has this. */
  setMindMapMode?(on: boolean): void;
  toMarkdown(): string;
  getAuth(): EditorAuth | undefined;
  getFixedUserColor: Editor["getFixedUserColor"];
  getVersions(): Promise<VersionRecord[]>;
  getVersionOps(version: number, from?: number): ReturnType<Editor["getVersionOps"]> | undefined;
  revertVersion(version: number): Promise<void>;
  showVersionsDialog(): void;
  /** The threads in the view's own editor. */
  getComments(): ReturnType<Editor["getComments"]>;
  setCommentsVisible(visible: boolean): void;
}

/** The handle of a view that only shows. Others spread it and replace what they can do. */
export const placeholderHandle: NoteViewerHandle = {
  isReadOnly: () => true,
  setReadOnly: () => {},
  focus: () => {},
  reload: () => {},
  executeCommand: () => {},
  setFocusMode: () => {},
  setTypewriterMode: () => {},
  scrollToTitle: () => {},
  toMarkdown: () => "",
  getAuth: () => undefined,
  getFixedUserColor: () => "",
  getVersions: () => Promise.resolve([]),
  getVersionOps: () => undefined,
  revertVersion: () => Promise.resolve(),
  showVersionsDialog: () => {},
  getComments: () => [],
  setCommentsVisible: () => {},
};

export const NoteViewerContext = createContext<NoteViewerHandle | undefined>(undefined);

/** Nothing outside a note's page. */
export function useNoteViewer(): NoteViewerHandle | undefined {
  return useContext(NoteViewerContext);
}

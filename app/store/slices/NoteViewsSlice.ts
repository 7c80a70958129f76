import { isEqual } from "es-toolkit";
import { makeAutoObservable, observable, runInAction } from "mobx";
import type { TocEntry } from "../../../brindle/index.ts";
import type { AppStore } from "../AppStore.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import type { StoreSlice } from "../StoreSlice.ts";

/** There is one as soon as a note has an editor. */
export interface NoteViewState {
  /** Unset until the view has loaded. */
  operationMode?: "readonly" | "readOrWrite";
  isFocusMode?: boolean;
  isTypewriterMode?: boolean;
  showComment?: boolean;
  showNoteLinks?: boolean;
  isMindMapMode?: boolean;
  busy?: boolean;
}

type Switch = boolean | "disabled";

/** The formats at a note's selection. Any entry may be "disabled"; an absent one is enabled and off. */
export interface NoteCommandStatus {
  heading?: number | "disabled";
  bold?: Switch;
  italic?: Switch;
  underline?: Switch;
  unorderedList?: Switch;
  orderedList?: Switch;
  checkbox?: Switch;
  link?: Switch;
  quoted?: Switch;
  align?: string;
  /** The key of the colour style, as `backgroundColor` is. */
  textColor?: string;
  backgroundColor?: string;
  indent?: "disabled";
  outdent?: "disabled";
  image?: "disabled";
  office?: "disabled";
  table?: "disabled";
  code?: "disabled";
  formula?: "disabled";
  mermaid?: "disabled";
  webpage?: "disabled";
}

function tocSettingKey(docGuid: string): string {
  return `note.showNoteTocAlways-${docGuid}`;
}

/** What the views of open notes report for the tools beside them, by note guid. */
export class NoteViewsSlice implements StoreSlice {
  readonly noteViewState = new Map<string, NoteViewState>();
  readonly noteCommandStatus = observable.map<string, NoteCommandStatus>(undefined, { deep: false });
  readonly tocMap = observable.map<string, TocEntry[]>(undefined, { deep: false });
  readonly showNoteTocAlways = new Map<string, boolean>();
  /** The device can't store them, and has text that the server lacks. That may be so for longer than the view is there. */
  readonly unstoredNotes = new Set<string>();

  constructor(private readonly store: AppStore) {
    makeAutoObservable(this, { noteCommandStatus: false, tocMap: false }, { autoBind: true });
  }

  getNoteViewState(docGuid: string): NoteViewState | undefined {
    return this.noteViewState.get(docGuid);
  }

  setNoteViewState(docGuid: string, changes: NoteViewState): void {
    const state = this.noteViewState.get(docGuid);
    if (state) Object.assign(state, changes);
    else this.noteViewState.set(docGuid, changes);
  }

  setUnstored(docGuid: string, isUnstored: boolean): void {
    if (isUnstored) this.unstoredNotes.add(docGuid);
    else this.unstoredNotes.delete(docGuid);
  }

  isNoteViewBusy(docGuid: string): boolean {
    return this.noteViewState.get(docGuid)?.busy === true;
  }

  getCommandStatus(docGuid: string): NoteCommandStatus | undefined {
    return this.noteCommandStatus.get(docGuid);
  }

  setCommandStatus(docGuid: string, status: NoteCommandStatus): void {
    // Reported at every key, and mostly the same.
    if (!isEqual(status, this.noteCommandStatus.get(docGuid))) this.noteCommandStatus.set(docGuid, status);
  }

  setNoteToc(docGuid: string, toc: TocEntry[]): void {
    this.tocMap.set(docGuid, toc);
  }

  /** When a view goes: the next one of this note must not begin with its mode, and an outline may be long. */
  forgetView(docGuid: string): void {
    this.noteViewState.delete(docGuid);
    this.noteCommandStatus.delete(docGuid);
    this.tocMap.delete(docGuid);
  }

  /** Absent until the setting has been read, which this call starts. */
  getShowNoteTocAlways(docGuid: string): boolean | undefined {
    const flag = this.showNoteTocAlways.get(docGuid);
    if (flag === undefined) logFailure(this.readShowNoteTocAlways(docGuid), "Failed to read the outline's pin");
    return flag;
  }

  setShowNoteTocAlways(docGuid: string, flag: boolean): void {
    const settings = this.store.requireSettings();
    this.showNoteTocAlways.set(docGuid, flag);
    if (flag) logFailure(settings.setBool(tocSettingKey(docGuid), true), "Failed to store the outline's pin");
    else settings.del(tocSettingKey(docGuid));
  }

  resetUser(): void {
    this.showNoteTocAlways.clear();
    this.unstoredNotes.clear();
  }

  private async readShowNoteTocAlways(docGuid: string): Promise<void> {
    const settings = this.store.userSettings;
    if (!settings) return;
    const flag = await settings.getBool(tocSettingKey(docGuid));
    if (this.store.userSettings !== settings || this.showNoteTocAlways.has(docGuid)) return;
    runInAction(() => this.showNoteTocAlways.set(docGuid, flag));
  }
}

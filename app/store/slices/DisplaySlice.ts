import { makeAutoObservable, observableStruct, runInAction } from "mobx";
import type { AppStore } from "../AppStore.ts";
import { didLeftPaneSizeChanged } from "../eventBus.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import { updateAllEditorBlockIcons } from "../notes/customStyle.ts";
import {
  type AppLockData,
  displayKeys,
  type DisplaySettings,
  type EditorStyle,
  type QuickInsertMenuTrigger,
  readDisplaySettings,
  type ThemeMode,
} from "../settings/displaySettings.ts";
import { SettingsSnapshot } from "../settings/SettingsSnapshot.ts";
import type { UserSettings } from "../settings/UserSettings.ts";
import type { StoreSlice } from "../StoreSlice.ts";

const defaults = readDisplaySettings(new SettingsSnapshot(new Map()));

function write(settings: UserSettings, key: string, value: DisplaySettings[keyof DisplaySettings]): Promise<void> {
  if (typeof value === "boolean") return settings.setBool(key, value);
  if (typeof value === "number") return settings.setInt(key, value);
  if (typeof value === "string") return settings.setString(key, value);
  return Array.isArray(value) ? settings.setString(key, value.join("*")) : settings.setObject(key, value);
}

/** The user's display settings. A setter changes its member at once and stores it in the background. */
export class DisplaySlice implements StoreSlice, DisplaySettings {
  noteListShowTitleOnly = defaults.noteListShowTitleOnly;
  noteListShowAbstract = defaults.noteListShowAbstract;
  noteListShowCoverImage = defaults.noteListShowCoverImage;
  theme = defaults.theme;
  editorStyle = defaults.editorStyle;
  quickInsertMenuTrigger = defaults.quickInsertMenuTrigger;
  openNoteInNewTabAlways = defaults.openNoteInNewTabAlways;
  showTabAlways = defaults.showTabAlways;
  showBlockIcon = defaults.showBlockIcon;
  hideShiftEnterSymbol = defaults.hideShiftEnterSymbol;
  noteTitleType = defaults.noteTitleType;
  showNotesCount = defaults.showNotesCount;
  showSubfolderNotes = defaults.showSubfolderNotes;
  doubleClickEditing = defaults.doubleClickEditing;
  leftPaneSize = defaults.leftPaneSize;
  middlePaneSize = defaults.middlePaneSize;
  filterMarkers = defaults.filterMarkers;
  appLockData = defaults.appLockData;
  hideTemplates = defaults.hideTemplates;
  closeAutoUpdateNotify = defaults.closeAutoUpdateNotify;

  constructor(private readonly store: AppStore) {
    // The records are replaced whole, so effects may depend on their identity and the editor may be given them.
    const records = {
      editorStyle: observableStruct,
      quickInsertMenuTrigger: observableStruct,
      filterMarkers: observableStruct,
      appLockData: observableStruct,
    };
    makeAutoObservable(this, records, { autoBind: true });
  }

  async loadUser(): Promise<void> {
    const settings = this.store.requireSettings();
    const stored = await settings.all();
    if (this.store.userSettings === settings) runInAction(() => Object.assign(this, readDisplaySettings(stored)));
  }

  setNoteListShowTitleOnly(flag: boolean): void {
    this.change("noteListShowTitleOnly", flag);
  }

  setNoteListShowAbstract(flag: boolean): void {
    this.change("noteListShowAbstract", flag);
  }

  setNoteListShowCoverImage(flag: boolean): void {
    this.change("noteListShowCoverImage", flag);
  }

  setOpenNoteInNewTabAlways(flag: boolean): void {
    this.change("openNoteInNewTabAlways", flag);
  }

  setShowTabAlways(flag: boolean): void {
    this.change("showTabAlways", flag);
  }

  setShowBlockIcon(flag: boolean): void {
    this.change("showBlockIcon", flag);
    updateAllEditorBlockIcons(flag);
  }

  setHideShiftEnterSymbol(flag: boolean): void {
    this.change("hideShiftEnterSymbol", flag);
  }

  setShowNotesCount(flag: boolean): void {
    this.change("showNotesCount", flag);
  }

  setShowSubfolderNotes(flag: boolean): void {
    this.change("showSubfolderNotes", flag);
    this.store.category.refreshNotes();
  }

  setDoubleClickEditing(flag: boolean): void {
    this.change("doubleClickEditing", flag);
  }

  setHideTemplates(flag: boolean): void {
    this.change("hideTemplates", flag);
  }

  setCloseAutoUpdateNotify(flag: boolean): void {
    this.change("closeAutoUpdateNotify", flag);
  }

  /** @param temporary For this page only, as the export view needs it. */
  setTheme(theme: ThemeMode, temporary = false): void {
    if (temporary) this.theme = theme;
    else this.change("theme", theme);
  }

  setEditorStyle(changes: Partial<EditorStyle>): void {
    this.change("editorStyle", { ...this.editorStyle, ...changes });
  }

  setQuickInsertMenuTrigger(changes: QuickInsertMenuTrigger): void {
    this.change("quickInsertMenuTrigger", { ...this.quickInsertMenuTrigger, ...changes });
  }

  setNoteTitleType(type: number): void {
    this.change("noteTitleType", type);
  }

  setFilterMarkers(markers: string[]): void {
    this.change("filterMarkers", markers);
  }

  updateAppLockerInfo(data: AppLockData): void {
    this.change("appLockData", data);
  }

  setLeftPaneSize(width: number): void {
    this.change("leftPaneSize", width);
    didLeftPaneSizeChanged(width);
  }

  setMiddlePaneSize(width: number): void {
    this.change("middlePaneSize", width);
  }

  private change<Name extends keyof DisplaySettings>(name: Name, value: DisplaySettings[Name]): void {
    Object.assign(this, { [name]: value });
    const settings = this.store.userSettings;
    if (settings) logFailure(write(settings, displayKeys[name], value), `Failed to store setting ${displayKeys[name]}`);
  }
}

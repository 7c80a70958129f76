import { makeAutoObservable, observableStruct, runInAction, toJS } from "mobx";
import { keepLastTheme, readLastTheme } from "../../../base/index.ts";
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

/** A changed setting on its way to the user's other windows. */
interface Change {
  userGuid: string;
  name: keyof DisplaySettings;
  value: DisplaySettings[keyof DisplaySettings];
}

const CHANGES_CHANNEL = "orv-display-settings";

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
  theme = readLastTheme() ?? defaults.theme;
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

  private windows: BroadcastChannel | undefined;

  constructor(private readonly store: AppStore) {
    // The records are replaced whole, so effects may depend on their identity and the editor may be given them.
    const records = {
      editorStyle: observableStruct,
      quickInsertMenuTrigger: observableStruct,
      filterMarkers: observableStruct,
      appLockData: observableStruct,
    };
    makeAutoObservable<this, "windows">(this, { ...records, windows: false }, { autoBind: true });
  }

  async loadUser(): Promise<void> {
    const settings = this.store.requireSettings();
    const stored = await settings.all();
    if (this.store.userSettings !== settings) return;
    runInAction(() => Object.assign(this, readDisplaySettings(stored)));
    keepLastTheme(this.theme);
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
  }

  setHideShiftEnterSymbol(flag: boolean): void {
    this.change("hideShiftEnterSymbol", flag);
  }

  setShowNotesCount(flag: boolean): void {
    this.change("showNotesCount", flag);
  }

  setShowSubfolderNotes(flag: boolean): void {
    this.change("showSubfolderNotes", flag);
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
  }

  setMiddlePaneSize(width: number): void {
    this.change("middlePaneSize", width);
  }

  userBound(): void {
    if (this.windows) return;
    this.windows = new BroadcastChannel(CHANGES_CHANNEL);
    this.windows.addEventListener("message", ({ data }: MessageEvent<Change>) => {
      if (data.userGuid === this.store.userSettings?.userGuid) this.apply(data.name, data.value);
    });
  }

  private change<Name extends keyof DisplaySettings>(name: Name, value: DisplaySettings[Name]): void {
    this.apply(name, value);
    const settings = this.store.userSettings;
    if (!settings) return;
    logFailure(write(settings, displayKeys[name], value), `Failed to store setting ${displayKeys[name]}`);
    this.windows?.postMessage(toJS({ userGuid: settings.userGuid, name, value }));
  }

  private apply(name: keyof DisplaySettings, value: DisplaySettings[keyof DisplaySettings]): void {
    Object.assign(this, { [name]: value });
    if (name === "showBlockIcon") updateAllEditorBlockIcons(this.showBlockIcon);
    else if (name === "showSubfolderNotes") this.store.category.refreshNotes();
    else if (name === "theme") keepLastTheme(this.theme);
    else if (name === "leftPaneSize") didLeftPaneSizeChanged(this.leftPaneSize);
  }
}

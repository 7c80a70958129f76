import { z } from "zod";
import type { SettingsSnapshot } from "./SettingsSnapshot.ts";

export type ThemeMode = "auto" | "light" | "dark";

/** The title that the new-note button gives a note. */
export const NoteTitleType = { Empty: 1, Date: 2, DateWithTime: 3 } as const;

const editorStyleSchema = z.object({
  /** Pixels between blocks. */
  paragraphSpacing: z.coerce.number().default(16),
  /** A CSS length. */
  editorWidth: z.string().default("1024px"),
  /** Pixels. */
  textFontSize: z.coerce.number().default(15),
  /** Half font sizes. */
  textIndent: z.coerce.number().default(0),
});
export type EditorStyle = z.infer<typeof editorStyleSchema>;

/** Which typed characters open the editor's quick-insert menu. */
export type QuickInsertMenuTrigger = Record<string, boolean>;

const appLockSchema = z.object({
  open: z.boolean().default(false),
  /** Minutes without mouse movement before the application locks. */
  timer: z.number().default(5),
  /** Whether it locks after that time at all. */
  checkOperation: z.boolean().default(true),
  /** Derived from the user's guid and the lock password. */
  password: z.string().nullable().default(null),
});
export type AppLockData = z.infer<typeof appLockSchema>;

/** The stored key of each display setting, misspellings included: they are in people's databases. */
export const displayKeys = {
  noteListShowTitleOnly: "noteList.showTitleOnly",
  noteListShowAbstract: "noteList.showAbstract",
  noteListShowCoverImage: "noteList.showCoverImage",
  theme: "system.theme",
  editorStyle: "system.editorStyle",
  quickInsertMenuTrigger: "quickInsertMenuTrigger",
  openNoteInNewTabAlways: "noteList.openNoteInNewTabAlways",
  showTabAlways: "noteList.showTabAlways",
  showBlockIcon: "editor.showBlockIcon",
  hideShiftEnterSymbol: "editor.hideShiftEnterSymbol",
  noteTitleType: "note.titleType",
  showNotesCount: "category.showNotesCount",
  showSubfolderNotes: "category.showSubfolderNotes",
  doubleClickEditing: "doubleClickEditing",
  leftPaneSize: "mainPage.leftPaneSize",
  middlePaneSize: "mainPage.middlePaneSize",
  filterMarkers: "filter.markers",
  appLockData: "security.appLock",
  hideTemplates: "collaboration.hideTemplates",
  closeAutoUpdateNotify: "autoUpate.closeNotify",
};

/** Every display setting, with its default where the snapshot has none. */
export function readDisplaySettings(stored: SettingsSnapshot) {
  const keys = displayKeys;
  const theme = stored.getString(keys.theme);
  const triggers = stored.getObject(keys.quickInsertMenuTrigger, z.record(z.string(), z.boolean()));
  return {
    noteListShowTitleOnly: stored.getBool(keys.noteListShowTitleOnly),
    noteListShowAbstract: stored.getBool(keys.noteListShowAbstract, true),
    noteListShowCoverImage: stored.getBool(keys.noteListShowCoverImage, true),
    theme: (theme === "light" || theme === "dark" ? theme : "auto") as ThemeMode,
    editorStyle: stored.getObject(keys.editorStyle, editorStyleSchema) ?? editorStyleSchema.parse({}),
    quickInsertMenuTrigger: { "+": true, "/": true, "、": true, ...triggers } as QuickInsertMenuTrigger,
    openNoteInNewTabAlways: stored.getBool(keys.openNoteInNewTabAlways),
    showTabAlways: stored.getBool(keys.showTabAlways),
    showBlockIcon: stored.getBool(keys.showBlockIcon, true),
    hideShiftEnterSymbol: stored.getBool(keys.hideShiftEnterSymbol),
    noteTitleType: stored.getInt(keys.noteTitleType, NoteTitleType.Empty),
    showNotesCount: stored.getBool(keys.showNotesCount),
    showSubfolderNotes: stored.getBool(keys.showSubfolderNotes),
    doubleClickEditing: stored.getBool(keys.doubleClickEditing, true),
    leftPaneSize: stored.getInt(keys.leftPaneSize, 240),
    middlePaneSize: stored.getInt(keys.middlePaneSize, 300),
    filterMarkers: stored.getString(keys.filterMarkers).split("*").filter(Boolean),
    appLockData: stored.getObject(keys.appLockData, appLockSchema) ?? appLockSchema.parse({}),
    hideTemplates: stored.getBool(keys.hideTemplates),
    closeAutoUpdateNotify: stored.getBool(keys.closeAutoUpdateNotify),
  };
}

export type DisplaySettings = ReturnType<typeof readDisplaySettings>;

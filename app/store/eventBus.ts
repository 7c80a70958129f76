import { type Disposer, Emitter } from "../../base/index.ts";
import type { MainEventMessage, MainEvents } from "../../main/bridge/index.ts";
import type { DocEntity, EventMessageEntity } from "../../sdk/index.ts";

export const PaneType = { NODE_LIST: 0, GROUP_LIST: 1, NODE_VIEWER: 2 } as const;
export type PaneType = (typeof PaneType)[keyof typeof PaneType];

type OfflineProgress = EventMessageEntity["data"];

interface AppEvents extends MainEvents {
  activePane: [pane: PaneType];
  leftPaneSize: [width: number];
  offlineState: [active: boolean, progress?: OfflineProgress];
  didLogout: [];
  showTemplates: [docGuid?: string];
}

type Listener<Name extends keyof AppEvents> = (...args: AppEvents[Name]) => void;

/** Events that cross the boundaries of views, and those of the main process. Use the functions below. */
export const AppEventBus = new Emitter<AppEvents>();

/** Each `add…` function returns the function that removes its listener, as an effect wants it. */
function subscriber<Name extends keyof AppEvents>(name: Name) {
  return (listener: Listener<Name>): Disposer => AppEventBus.on(name, listener);
}

export const addActivePaneEvent = subscriber("activePane");
export const addLeftPaneSizeChangeEvent = subscriber("leftPaneSize");
export const addOfflineStateChangeEvent = subscriber("offlineState");
export const addLogoutListener = subscriber("didLogout");
export const addShowTemplatesListener = subscriber("showTemplates");

export function addMainProcessEventListener<Name extends keyof MainEvents>(
  name: Name,
  listener: Listener<Name>,
): Disposer {
  return AppEventBus.on(name, listener);
}

export function toggleActivePane(pane: PaneType): void {
  AppEventBus.emit("activePane", pane);
}

export function didLeftPaneSizeChanged(width: number): void {
  AppEventBus.emit("leftPaneSize", width);
}

export function didOfflineStateChanged(active: boolean, progress?: OfflineProgress): void {
  AppEventBus.emit("offlineState", active, progress);
}

export function didUserLogout(): void {
  AppEventBus.emit("didLogout");
}

/** @param docGuid The note from which the template editor was opened; none when it was the settings. */
export function showTemplatesSettings(docGuid?: string): void {
  AppEventBus.emit("showTemplates", docGuid);
}

export function handleCheckAppLock(): void {
  AppEventBus.emit("shouldCheckAppLock");
}

type NoteListCommand = [command: "scrollToNote", note: DocEntity];

/** Lets any view ask something of the note list. */
export const NoteListCommandBus = new Emitter<{ command: NoteListCommand }>();

export function scrollToNote(note: DocEntity): void {
  NoteListCommandBus.emit("command", "scrollToNote", note);
}

export function addNoteListCommandListener(listener: (...command: NoteListCommand) => void): Disposer {
  return NoteListCommandBus.on("command", listener);
}

function relayMainEvent({ source, data }: MessageEvent<Partial<MainEventMessage> | null>): void {
  // The bridge posts to its own window. A frame, which may show somebody else's page, must not speak for it.
  if (source !== window || data?.type !== "MESSAGE_FROM_MAIN" || !data.event) return;
  AppEventBus.emit(data.event, ...((data.args ?? []) as AppEvents[keyof MainEvents]));
}

// From the moment the page's script runs: events are not queued, and the first one comes with the page's load.
if (typeof window !== "undefined") window.addEventListener("message", relayMainEvent);

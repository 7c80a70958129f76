import type { Emitter } from "../../base/index.ts";
import type { DialogFilter, ExportOptions } from "../bridge/OrvApp.ts";
import type { MainEventName } from "../bridge/relayMainEvent.ts";

export interface Size {
  width: number;
  height: number;
}

/** Without a position the window is centred. */
export interface Bounds extends Size {
  x?: number;
  y?: number;
}

/** What the shell itself does for a menu item, with its usual accelerator. */
export type MenuRole =
  | "undo"
  | "redo"
  | "cut"
  | "copy"
  | "paste"
  | "pasteAndMatchStyle"
  | "selectAll"
  | "reload"
  | "toggleDevTools"
  | "resetZoom"
  | "zoomIn"
  | "zoomOut"
  | "togglefullscreen"
  | "minimize"
  | "close"
  | "services"
  | "hide"
  | "hideOthers"
  | "unhide"
  | "front";

export interface MenuItem {
  type?: "separator";
  label?: string;
  accelerator?: string;
  role?: MenuRole;
  /** A disabled or invisible item does not answer to its accelerator either. */
  enabled?: boolean;
  visible?: boolean;
  /** Gets the focused window, if there is one. */
  click?: (window: ShellWindow | undefined) => void;
  submenu?: MenuItem[];
}

export interface WindowOptions {
  bounds: Bounds;
  /** "own": the page draws the title bar, as far as the shell lets it. */
  frame: "system" | "own";
  /** Our pages get `orvApp` with these switches; an outside page only the login relay for its origin. */
  bridge: { switches: string[] } | { loginOrigin: string };
  hidden?: boolean;
  /** Never shown, yet its page is laid out and painted at exactly the size of `bounds`. */
  offscreen?: boolean;
  fixedSize?: boolean;
  parent?: ShellWindow;
  backgroundColor?: string;
  iconPath?: string;
}

export interface PrintOptions extends Required<Pick<ExportOptions, "pageSize" | "landscape" | "printBackground">> {
  marginInches: number;
}

export interface WindowState {
  minimized: boolean;
  maximized: boolean;
  fullScreen: boolean;
}

export interface WindowEvents {
  loaded: [];
  closeRequested: [cancel: () => void];
  closed: [];
  restored: [];
  devToolsOpened: [];
  /** Only while the window is neither minimized, maximized nor in full screen. */
  boundsChanged: [bounds: Bounds];
  maximizedChanged: [maximized: boolean];
  /** The page wants a new window, or to leave for another site. The shell has refused; the listener may open it elsewhere. */
  openRequested: [url: string];
  message: [channel: string, args: unknown[]];
}

/** A window with one page. Commands to a window that has been closed do nothing. */
export interface ShellWindow {
  readonly events: Emitter<WindowEvents>;
  getState(): WindowState;
  /** Resolves when the page has loaded. */
  load(url: string): Promise<void>;
  reload(): void;
  show(): void;
  hide(): void;
  focus(): void;
  minimize(): void;
  restore(): void;
  maximize(): void;
  unmaximize(): void;
  setFullScreen(on: boolean): void;
  /** Asks the listeners of "closeRequested" first. */
  close(): void;
  /** Closes without asking anybody. */
  destroy(): void;
  closeDevTools(): void;
  paste(): void;
  popupMenu(items: MenuItem[], x: number, y: number): void;
  registerShortcut(accelerator: string, action: () => void): void;
  sendEvent(event: MainEventName, args: unknown[]): void;
  /** Runs a script in the page and waits for the promise that it gives. */
  evaluate(script: string): Promise<unknown>;
  /** The chosen path; the empty text when the person cancels. */
  showSaveDialog(folder: string, name: string, filters: DialogFilter[]): Promise<string>;
  /** The chosen files; none when the person cancels. The property "multiSelections" allows several. */
  showOpenDialog(filters: DialogFilter[], properties: string[]): Promise<string[]>;
  printToPdf(options: PrintOptions): Promise<Uint8Array>;
  /** What is in view, as a PNG at the screen's pixel ratio. */
  capture(): Promise<Uint8Array>;
  readClipboardHtml(): Promise<string>;
  /** Those of our pages. What they have stored stays. */
  removeServiceWorkers(): Promise<void>;
}

export interface TrayOptions {
  iconPath: string;
  tooltip: string;
  menu?: MenuItem[];
  click: () => void;
}

export interface ProxyCredentials {
  user: string;
  password: string;
}

export type ResponseHeaders = Record<string, string[]>;

/** What has to be known before the first window. */
export interface LaunchOptions {
  /**
   * Our own servers, whose answers need no rewriting. Requests to these hosts go to 127.0.0.1 at the given port,
   * whatever port they name.
   */
  hostPorts: Record<string, number>;
  /** The new headers of a response, or nothing to leave it alone. */
  rewriteHeaders: (headers: ResponseHeaders, referrer: string) => ResponseHeaders | undefined;
  /** What our pages' requests to the page server carry, and those of no other program. As "name=value". */
  pageCookie: string;
  /** The size at which the first window is to open, as far as it is known. */
  firstSize?: Partial<Size>;
  /** Asked whenever a proxy wants a login. */
  proxyCredentials: () => ProxyCredentials | undefined;
}

export interface ShellEvents {
  secondStart: [];
  /** A click on the dock icon. */
  activate: [];
  allWindowsClosed: [];
  beforeQuit: [];
}

export type RequestHandler = (sender: ShellWindow | undefined, args: unknown[]) => unknown;

/** The system's store for secrets. */
export interface CredentialStore {
  /** Holds the token. One of its own for each store: none can read another's, and would replace it. */
  readonly fileName: string;
  /** A text that may be written to disk and leads back to the secret; nothing where there is no such store. */
  protect(secret: string): string | undefined;
  /** @throws when the store no longer gives the secret out. */
  unprotect(token: string): string;
}

/** Everything that the main process needs of the program that shows its windows. */
export interface Shell {
  /** Its windows have the system's frame, whatever they ask for. */
  readonly alwaysFrames: boolean;
  readonly events: Emitter<ShellEvents>;
  readonly userDataDir: string;
  /** Usable once `launch` has resolved. */
  readonly credentials: CredentialStore;
  getLocale(): string;
  /** A handler that fails rejects the page's call. Only our own pages reach a handler. */
  handle(channel: string, handler: RequestHandler): void;
  /** The page is blocked until the handler has returned. */
  handleSync(channel: string, handler: RequestHandler): void;
  /** False when another instance runs; that one then gets "secondStart". */
  requestSingleInstanceLock(): Promise<boolean>;
  launch(options: LaunchOptions): Promise<void>;
  getWorkArea(): Promise<Size>;
  createWindow(options: WindowOptions): Promise<ShellWindow>;
  setApplicationMenu(menus: MenuItem[]): void;
  createTray(options: TrayOptions): void;
  /** All windows share one network session. The empty text means direct connections. */
  setProxy(rules: string): Promise<void>;
  openExternal(url: string): void;
  showNotification(title: string, body: string): void;
  /** Starts a program when this one ends. A later call takes the place of an earlier one. */
  runOnExit(program: string, args: string[]): void;
  /** Opens a file with its default program. A failure is not reported. */
  openPath(path: string): void;
  showItemInFolder(path: string): void;
  getDownloadsDir(): string;
  quit(): void;
  /** From "beforeQuit" on. */
  isQuitting(): boolean;
  /** Ends at once; with arguments, a new process is started with them. */
  exit(relaunchArgs?: string[]): void;
}

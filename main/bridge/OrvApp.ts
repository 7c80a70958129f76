import type { RsaKey } from "../../base/index.ts";

export interface CorsFetchRequest {
  url: string;
  method?: string;
  headers?: Record<string, string>;
  params?: Record<string, string | number | boolean>;
  /** Text and bytes are sent as they are, anything else as JSON. */
  data?: unknown;
  responseType?: "arraybuffer" | "blob" | "json" | "text";
  /** Milliseconds. */
  timeout?: number;
}

export interface CorsFetchResult {
  /** Bytes for the response types "arraybuffer" and "blob", otherwise parsed JSON or text. */
  data: unknown;
  status: number;
  statusText: string;
  headers: Record<string, string>;
}

/** What the main window's page answers to "rendererFetch". */
export interface RendererFetchResult {
  buffer: Uint8Array | ArrayBuffer;
  ext: string;
  contentType: string;
}

/** A file's status as it crosses to pages, with the two of its members that they compare. */
export interface FileStat {
  size: number;
  mtime: Date;
}

export interface SaveFileItem {
  fileName: string;
  buffer: Uint8Array;
  showResult: boolean;
}

export interface DialogFilter {
  name: string;
  extensions: string[];
}

export interface ExportOptions {
  /** The name of a global function of the page, which is called with an `ExportProgressCode` and the note's guid. */
  progressCallback?: string;
  pageSize?: "A3" | "A4" | "A5" | "Legal" | "Letter" | "Tabloid";
  /** 0: the default margins, 1: none, 2: the least. */
  marginsType?: number;
  landscape?: boolean;
  printBackground?: boolean;
  /** Changes nothing: the note is printed from a window of its own, in which nobody can select anything. */
  printSelectionOnly?: boolean;
  /** A picture's width in pixels, its colour theme, and "auto", "light" or "dark". */
  width?: number;
  theme?: string;
  systemTheme?: string;
}

/** Events of the main process by their name in the page. They arrive as `MainEventMessage`. */
export interface MainEvents {
  menuItemClicked: [id: string];
  shouldCheckAppLock: [];
  updateAvailable: [infoJson: string];
  fileChanged: [fileName: string, key: string, current: FileStat, previous: FileStat];
  rendererFetch: [address: string, replyChannel: string];
}

export interface MainEventMessage {
  type: "MESSAGE_FROM_MAIN";
  event: keyof MainEvents;
  args: unknown[];
}

/** Members without a result never throw: a failure is only written to the console. */
interface WindowManager {
  sendToMain(channel: string, ...args: unknown[]): void;
  sendMessage(channel: string, ...args: unknown[]): void;
  toggleMaximize(): void;
  toggleFullScreen(): void;
  minimizeWindow(): void;
  /** The page is asked first. */
  closeWindow(): void;
  /** For a sign-out: false when a window has something to lose, unless the end is certain. */
  endOtherWindows(isCertain: boolean): Promise<boolean>;
  isFullScreen(): Promise<boolean>;
  isMaximized(): Promise<boolean>;
  showSystemMenu(x: number, y: number): Promise<void>;
  executeCommand(command: "paste" | "applyProxySettings"): void;
  openInNewWindow(category: string, kbGuid: string, docGuid: string): void;
  editImage(dataURI: string, imageName: string, callbackName: string): Promise<void>;
  gotoThirdpartyAuth(url: string, options: { successCallback?: string }): void;
  bindQQ(url: string, options: { size: { width: number; height: number }; resultCallback?: string }): void;
  exportPdf(category: string, kbGuid: string, docGuid: string, title: string, options?: ExportOptions): void;
  exportPhoto(category: string, kbGuid: string, docGuid: string, title: string, options?: ExportOptions): void;
  /** Of the note whose PDF or picture is being made. Its progress function is told. */
  cancelExport(docGuid: string): void;
  exportMarkdown(title: string, markdownText: string, docGuid: string, options?: ExportOptions): void;
  saveFile(fileName: string, data: Uint8Array, id1: string, id2: string, callbackName: string): void;
  /** Gives the release that the update feed offers, else the running one. */
  checkUpdate(): Promise<{ version: string }>;
  quitAndInstall(): void;
}

/** Settings of this installation. All but `setLanguage` block the page until the main process has answered. */
interface BridgeSettings {
  set(key: string, value: unknown): void;
  get(key: string): unknown;
  getLanguage(): string;
  setLanguage(language: string): Promise<void>;
}

export interface BridgeCrypto {
  rsaEncrypt(data: Uint8Array | string, key: RsaKey): Promise<Uint8Array<ArrayBuffer>>;
  rsaDecrypt(data: Uint8Array | string, key: RsaKey): Promise<Uint8Array<ArrayBuffer>>;
  rsaGenerate(): Promise<Required<RsaKey>>;
  /**
   * The key that protects stored sign-in credentials: 32 bytes from the system's credential store in the desktop
   * shell, a non-extractable AES-GCM key in a browser.
   */
  getCredentialKey(): Promise<Uint8Array<ArrayBuffer> | CryptoKey>;
}

interface BridgeUtils {
  corsFetch(request: CorsFetchRequest): Promise<CorsFetchResult>;
  shell: {
    /** Opens a copy with the system's program for it, or offers it for saving if it isn't a document. Gives its path. */
    openFile(bytes: Uint8Array, ext: string, name?: string): Promise<string>;
    saveFile(bytes: Uint8Array, ext: string, name: string): Promise<string>;
    /** As `openFile`. The empty text when the person saved no copy. */
    editFile(bytes: Uint8Array, ext: string, name?: string): Promise<{ fileName: string; stat: FileStat } | "">;
    saveFiles(items: SaveFileItem[]): Promise<void>;
    readFile(path: string): Promise<Uint8Array<ArrayBuffer>>;
    writeFile(path: string, bytes: Uint8Array): Promise<void>;
    showSaveDialog(defaultName: string, filters: DialogFilter[]): Promise<string>;
    showOpenDialog(filters: DialogFilter[], properties: string[]): Promise<string[] | "">;
  };
  watchFile: {
    watchFile(path: string): Promise<string>;
    unwatchFile(key: string): Promise<void>;
    loadWatchedFile(key: string): Promise<Uint8Array<ArrayBuffer>>;
  };
  clipboard: { readDoc(): Promise<string> };
  appLocker: { lockApp(): Promise<void>; unlockApp(): Promise<void> };
}

export interface Platform {
  isMac: boolean;
  isWindows: boolean;
  isLinux: boolean;
  isAndroid: boolean;
  isIOS: boolean;
}

/** A page's only way to the system. The desktop shell puts it there; in a browser "bridge.js" does. */
export interface OrvApp {
  readonly isDesktopApp: boolean;
  /** In a browser the role passes to another page when the main one closes: read it when it is needed. */
  /** The window has a title bar with buttons, so the page draws none. */
  readonly hasSystemFrame: boolean;
  readonly isMainWindow: boolean;
  /** The page server's port. Only the main window has it. */
  readonly localhostPort?: number;
  /** The account server for a sign-in that names none. */
  readonly defaultServerUrl: string;
  readonly version: string;
  readonly appPath: string;
  readonly isDev: boolean;
  readonly isMobile: boolean;
  readonly platform: Platform;
  readonly windowManager: WindowManager;
  readonly settings: BridgeSettings;
  readonly crypto: BridgeCrypto;
  readonly utils: BridgeUtils;
  getResourcesPath(): string;
}

/** "busy" while a file is on its way, which ends by itself; "asks" when the person has to decide first. */
export type PageAnswer = "yes" | "busy" | "asks";

/** Whatever ends a page asks it by this. */
export interface PageEnding {
  /** Saves what was typed. Asked again while the answer is "busy". */
  mayEnd(): Promise<PageAnswer>;
  /** The page is closed next: saves, and locks its notes. */
  end(): Promise<void>;
}

declare global {
  interface Window {
    orvApp: OrvApp;
    /** Set by a page that may hold what is nowhere else. */
    pageEnding?: PageEnding;
  }
}

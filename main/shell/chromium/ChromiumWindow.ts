import { randomUUID } from "node:crypto";
import { readFile } from "node:fs/promises";
import { homedir } from "node:os";
import { dirname } from "node:path";
import { Emitter, Owner, toErrorMessage } from "../../../base/index.ts";
import { PAGE_ORIGIN } from "../../bridge/addresses.ts";
import type { DialogFilter } from "../../bridge/OrvApp.ts";
import type { MainEventName } from "../../bridge/relayMainEvent.ts";
import type {
  MenuItem,
  PrintOptions,
  RequestHandler,
  ShellWindow,
  WindowEvents,
  WindowOptions,
  WindowState,
} from "../Shell.ts";
import { isBlankPage, SYSTEM_LOCALE } from "./ChromiumProcess.ts";
import type { DevToolsSession } from "./DevToolsPipe.ts";
import { itemsWithKeys, runRole } from "./menuRoles.ts";
import {
  type Answer,
  BINDING_NAME,
  decode,
  type DrawnItem,
  encode,
  FILE_DIALOG_NAME,
  type FileDialogRequest,
  pack,
  type PageConfig,
  type PageMessage,
  RECEIVER_NAME,
  type ShellMessage,
} from "./pageProtocol.ts";
import type { ParcelPost } from "./ParcelPost.ts";
import { printToPdf } from "./printToPdf.ts";
import { WindowFrame } from "./WindowFrame.ts";

/** What a window needs of the shell that owns it. */
interface WindowHost {
  readonly browser: DevToolsSession;
  readonly handlers: ReadonlyMap<string, RequestHandler>;
  readonly parcels: ParcelPost;
  readonly pageScript: string;
  getMenus(): MenuItem[];
  getDevTools(): string[];
}

const READ_CLIPBOARD_HTML = `navigator.clipboard.read({ unsanitized: ["text/html"] }).then(async (items) => {
  const item = items.find(({ types }) => types.includes("text/html"));
  return item ? (await item.getType("text/html")).text() : "";
})`;

/** The accelerator as this system's keyboards name its keys. */
function nameKeys(accelerator: string): string {
  const { platform } = process;
  if (platform === "darwin") return accelerator.replace("CmdOrCtrl", "Command");
  return accelerator.replace("CmdOrCtrl", "Ctrl").replace("Command", platform === "win32" ? "Win" : "Super");
}

function isOurPage(url: string): boolean {
  return url.startsWith(`${PAGE_ORIGIN}/`);
}

interface Evaluation {
  result: { value?: unknown };
  exceptionDetails?: { text: string; exception?: { description?: string } };
}

/**
 * An application window of Chromium. Chromium can't hide a window: a hidden one stays minimized in the task bar.
 */
export class ChromiumWindow extends Owner implements ShellWindow {
  readonly events = new Emitter<WindowEvents>();
  readonly secret = randomUUID();
  private readonly frame: WindowFrame;
  private readonly shortcuts: MenuItem[] = [];
  /** The items of the menu that the page shows, by their ids. */
  private drawnItems: MenuItem[] = [];
  private watching: Promise<void> | undefined;
  /** The page that the window is to show. */
  private ownUrl = "";
  /** The page that is about to take the place of the present one, before anything of it is there. */
  private nextUrl: string | undefined;
  private isEnding = false;
  private lastOpenedFolder = homedir();

  constructor(
    private readonly host: WindowHost,
    private readonly page: DevToolsSession,
    private readonly ids: { targetId: string; windowId: number },
    private readonly options: WindowOptions,
  ) {
    super();
    this.own(() => this.events.emit("closed"));
    this.own(page);
    this.frame = this.own(new WindowFrame(host.browser, ids.windowId, options.bounds, this.events));
    if (options.parent) this.own(options.parent.events.on("closed", () => this.close()));
  }

  /** Puts the page script in place. To be awaited before the first load. */
  async prepare(): Promise<void> {
    const { page } = this;
    const config: PageConfig = { secret: this.secret, bridge: this.options.bridge, accelerators: [] };
    const script = await readFile(this.host.pageScript, "utf8");
    page.events.on("Runtime.bindingCalled", ({ payload }) => void this.receive(payload));
    page.events.on("Page.windowOpen", ({ url }) => this.events.emit("openRequested", url));
    let showsBlankPage = true;
    page.events.on("Page.frameNavigated", ({ frame }) => {
      if (frame.parentId || (showsBlankPage &&= isBlankPage(frame.url))) return;
      this.nextUrl = undefined;
      this.keepToOurPages(frame.unreachableUrl ?? frame.url);
    });
    page.events.on("Page.frameStartedNavigating", ({ frameId, url }) => {
      if (frameId === this.ids.targetId) this.nextUrl = url;
    });
    page.events.on("Page.frameStoppedLoading", ({ frameId }) => {
      if (frameId === this.ids.targetId) this.nextUrl = undefined;
    });
    page.events.on("Page.loadEventFired", () => {
      if (showsBlankPage) return;
      // Or the mouse's Back button would lead to the blank page that the window was opened with.
      page.post("Page.resetNavigationHistory");
      this.publishAccelerators();
      // Its listeners have to know of a window that was minimized since the last poll.
      void this.frame.refresh().then(() => this.events.emit("loaded"));
    });
    page.events.on("Inspector.targetCrashed", () => page.post("Page.reload"));
    page.events.on("Page.javascriptDialogOpening", ({ type }) => {
      // Nobody sees what a sign-in page asks, and no answer would keep its window open.
      const accept = this.isEnding || "loginOrigin" in this.options.bridge;
      if (type === "beforeunload") page.post("Page.handleJavaScriptDialog", { accept });
    });
    this.speakSystemLanguage();
    await Promise.all([
      page.call("Page.enable"),
      page.call("Runtime.enable"),
      // To note the stack of each error that is made, the engine would parse the page's whole script once more.
      page.call("Runtime.setMaxCallStackSizeToCapture", { size: 0 }),
      page.call("Runtime.addBinding", { name: BINDING_NAME }),
      page.call("Page.addScriptToEvaluateOnNewDocument", {
        source: `((pageConfig) => {${script}\n})(${JSON.stringify(config)})`,
      }),
    ]);
    if (!this.options.offscreen) return;
    // A Wayland desktop can minimize a window only once it shows, which on a busy machine may take until its page is there.
    const unseen = { windowId: this.ids.windowId, bounds: { windowState: "minimized" } };
    const putAway = () => this.host.browser.post("Browser.setWindowBounds", unseen);
    putAway();
    this.events.on("loaded", putAway);
    page.events.on("Page.screencastFrame", ({ sessionId }) => page.post("Page.screencastFrameAck", { sessionId }));
    // The window stays minimized. A page that believes it has the focus is painted all the same.
    const { width, height } = this.options.bounds;
    await page.call("Emulation.setFocusEmulationEnabled", { enabled: true });
    await page.call("Emulation.setDeviceMetricsOverride", { width, height, deviceScaleFactor: 0, mobile: false });
  }

  /**
   * For dates and the order of names. It counts for a whole process, fails where another window has set it there, and ends
   * with that one: then those that go on say it again.
   */
  speakSystemLanguage(): void {
    // Node.js also says so where it finds no language. Chromium may know better.
    if (SYSTEM_LOCALE === "en-US" || SYSTEM_LOCALE === "und") return;
    this.page.post("Emulation.setLocaleOverride", { locale: SYSTEM_LOCALE });
  }

  load(url: string): Promise<void> {
    this.ownUrl = url;
    return new Promise((resolve, reject) => {
      this.events.once("loaded", resolve);
      this.events.once("closed", () => reject(new Error("the window was closed")));
      this.page.call<{ errorText?: string }>("Page.navigate", { url }).then(({ errorText }) => {
        if (errorText) reject(new Error(errorText));
      }, reject);
    });
  }

  getState(): WindowState {
    return this.frame.getState();
  }

  /** By the page itself, which may object. */
  reload(): void {
    this.page.post("Runtime.evaluate", { expression: "location.reload()" });
  }

  show(): void {
    this.frame.restore();
  }

  hide(): void {
    this.minimize();
  }

  focus(): void {
    this.page.post("Page.bringToFront");
  }

  minimize(): void {
    this.frame.setState("minimized");
  }

  restore(): void {
    this.frame.restore();
  }

  maximize(): void {
    this.frame.setState("maximized");
  }

  unmaximize(): void {
    this.frame.setState("normal");
  }

  setFullScreen(on: boolean): void {
    this.frame.setFullScreen(on);
  }

  close(): void {
    let isCancelled = false;
    this.events.emit("closeRequested", () => (isCancelled = true));
    if (!isCancelled) this.destroy();
  }

  destroy(): void {
    this.isEnding = true;
    const { targetId } = this.ids;
    void this.frame.refresh().then(() => this.host.browser.post("Target.closeTarget", { targetId }));
  }

  toggleDevTools(): void {
    if (this.host.getDevTools().length > 0) this.closeDevTools();
    else this.host.browser.post("Target.openDevTools", { targetId: this.ids.targetId });
  }

  /** Closes those of every window: the protocol does not tell which page they inspect. */
  closeDevTools(): void {
    for (const targetId of this.host.getDevTools()) this.host.browser.post("Target.closeTarget", { targetId });
  }

  paste(): void {
    runRole("paste", this, this.page);
  }

  popupMenu(items: MenuItem[], x: number, y: number): void {
    this.drawnItems = [];
    const draw = (list: MenuItem[]): DrawnItem[] =>
      list
        .filter((item) => item.visible !== false)
        .map((item) => ({
          id: this.drawnItems.push(item) - 1,
          label: item.label,
          accelerator: item.accelerator && nameKeys(item.accelerator),
          enabled: item.enabled !== false,
          submenu: item.submenu && draw(item.submenu),
        }));
    this.tell({ kind: "menu", items: draw(items), x, y });
  }

  registerShortcut(accelerator: string, click: () => void): void {
    this.shortcuts.push({ accelerator, click });
    this.publishAccelerators();
  }

  publishAccelerators(): void {
    this.tell({ kind: "accelerators", accelerators: this.keyedItems().flatMap((item) => item.accelerator ?? []) });
  }

  sendEvent(event: MainEventName, args: unknown[]): void {
    this.tell({ kind: "event", event, args });
  }

  async evaluate(expression: string): Promise<unknown> {
    const params = { expression, awaitPromise: true, returnByValue: true };
    const { result, exceptionDetails } = await this.page.call<Evaluation>("Runtime.evaluate", params);
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result.value;
  }

  async showSaveDialog(folder: string, name: string, filters: DialogFilter[]): Promise<string> {
    return (await this.drawFileDialog({ mode: "save", folder, name, multiple: false }, filters))[0] ?? "";
  }

  async showOpenDialog(filters: DialogFilter[], properties: string[]): Promise<string[]> {
    const multiple = properties.includes("multiSelections");
    const paths = await this.drawFileDialog(
      { mode: "open", folder: this.lastOpenedFolder, name: "", multiple },
      filters,
    );
    if (paths[0]) this.lastOpenedFolder = dirname(paths[0]);
    return paths;
  }

  printToPdf(options: PrintOptions): Promise<Uint8Array> {
    return printToPdf(this.page, options);
  }

  async capture(): Promise<Uint8Array> {
    // A minimized window draws no frame to be captured unless somebody watches it, however small.
    await (this.watching ??= this.page.call("Page.startScreencast", { maxWidth: 16, maxHeight: 16 }));
    const { data } = await this.page.call<{ data: string }>("Page.captureScreenshot", { optimizeForSpeed: true });
    return Buffer.from(data, "base64");
  }

  async readClipboardHtml(): Promise<string> {
    return String(await this.evaluate(READ_CLIPBOARD_HTML));
  }

  removeServiceWorkers(): Promise<void> {
    return this.page.call("Storage.clearDataForOrigin", { origin: PAGE_ORIGIN, storageTypes: "service_workers" });
  }

  /** Acts on a message of the page script and gives the answer to a synchronous one. Nothing for a stranger's. */
  async receive(payload: string, bytes?: Uint8Array[]): Promise<Answer | undefined> {
    if (!payload.startsWith(this.secret)) return undefined;
    const message = decode(payload.slice(this.secret.length), bytes) as PageMessage;
    if (message.kind === "send") this.events.emit("message", message.channel, message.args);
    else if ("loginOrigin" in this.options.bridge) return undefined;
    else if (message.kind === "invokeSync") return this.answer(message.channel, message.args);
    else if (message.kind === "open") this.events.emit("openRequested", message.url);
    else if (message.kind === "menuWanted") this.popupMenu(this.host.getMenus(), 4, 4);
    else if (message.kind === "closeWanted") this.leave();
    else if (message.kind === "menuChoice") this.choose(this.drawnItems[message.id]);
    else if (message.kind === "accelerator") this.press(message.accelerator);
    else {
      // A page asks for the window's state right after a resize, before the next poll.
      if (message.channel.startsWith("window.")) await this.frame.refresh();
      this.tell({ kind: "answer", id: message.id, ...(await this.answer(message.channel, message.args)) });
    }
    return undefined;
  }

  /**
   * The page can't tell the close button from a link in a PDF, which would put another in its place, nor from a key with
   * which the browser loads it again. Such a key does nothing: the image editor would lose its picture.
   */
  private leave(): void {
    const { nextUrl } = this;
    if (nextUrl !== undefined) {
      if (!isOurPage(nextUrl)) this.events.emit("openRequested", nextUrl);
    } else if (process.platform === "darwin" && this.getState().minimized) {
      // It has no close button there: Chromium's own "Quit" closes all windows.
      this.press("Command+Q");
    } else void this.frame.settle().then(() => this.close());
  }

  /** A foreign page without an address bar would pass for ours, and there would be no way back from it. */
  private keepToOurPages(url: string): void {
    if ("loginOrigin" in this.options.bridge) return;
    if (isOurPage(url)) this.ownUrl = url;
    else this.page.post("Page.navigate", { url: this.ownUrl });
  }

  private async answer(channel: string, args: unknown[]): Promise<Answer> {
    const handler = this.host.handlers.get(channel);
    if (!handler) return { failure: `No handler registered for "${channel}"` };
    try {
      return { value: await handler(this, args) };
    } catch (error) {
      return { failure: toErrorMessage(error) };
    }
  }

  private async drawFileDialog(
    request: Omit<FileDialogRequest, "extensions">,
    filters: DialogFilter[],
  ): Promise<string[]> {
    const endings = filters.flatMap((filter) => filter.extensions).map((ext) => ext.toLowerCase());
    const whole: FileDialogRequest = { ...request, extensions: endings.includes("*") ? [] : endings };
    return (await this.evaluate(`window.${FILE_DIALOG_NAME}(${JSON.stringify(whole)})`)) as string[];
  }

  private keyedItems(): MenuItem[] {
    return [...this.shortcuts, ...itemsWithKeys(this.host.getMenus())];
  }

  private press(accelerator: string): void {
    this.choose(this.keyedItems().find((item) => item.accelerator === accelerator));
  }

  private choose(item: MenuItem | undefined): void {
    if (item?.role) runRole(item.role, this, this.page);
    else item?.click?.(this);
  }

  private tell(message: ShellMessage): void {
    if ("loginOrigin" in this.options.bridge) return;
    const parcel = pack(message);
    const answerId = message.kind === "answer" ? message.id : undefined;
    const text =
      parcel.bytes.length === 0
        ? parcel.text
        : encode({ kind: "parcel", ticket: this.host.parcels.deposit(parcel), answerId } satisfies ShellMessage);
    // The origin is checked in the same turn as the call: an answer must never reach a page of another site.
    const call = `window.${RECEIVER_NAME}?.(${JSON.stringify(text)})`;
    this.page.post("Runtime.evaluate", { expression: `location.origin === ${JSON.stringify(PAGE_ORIGIN)} && ${call}` });
  }
}

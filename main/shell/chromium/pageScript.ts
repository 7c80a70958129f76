// Runs in every document of a window before the page's own scripts. The adapter wraps it in a function of `pageConfig`.
import { refuseDrop } from "../../../base/index.ts";
import { PAGE_ORIGIN } from "../../bridge/addresses.ts";
import { createOrvApp } from "../../bridge/createOrvApp.ts";
import { exposeOrvApp } from "../../bridge/exposeOrvApp.ts";
import { installLoginRelay } from "../../bridge/loginRelay.ts";
import { relayMainEvent } from "../../bridge/relayMainEvent.ts";
import type { Transport } from "../../bridge/Transport.ts";
import { drawMenu } from "./drawMenu.ts";
import { type Disk, DrawnFileDialog } from "./DrawnFileDialog.ts";
import { collectParcel, sendParcel } from "./pageParcels.ts";
import { isBrowserShortcut } from "./isBrowserShortcut.ts";
import { matchesAccelerator } from "../matchesAccelerator.ts";
import {
  type Answer,
  BINDING_NAME,
  BLANK_PAGE_URL,
  decode,
  encode,
  FILE_DIALOG_NAME,
  type FileDialogRequest,
  pack,
  type PageConfig,
  type PageMessage,
  RECEIVER_NAME,
  type ShellMessage,
  SYNC_PATH,
} from "./pageProtocol.ts";

declare const pageConfig: PageConfig;

const FRAME_KEY = "framekeydown";

const binding = Reflect.get(window, BINDING_NAME) as (payload: string) => void;
Reflect.deleteProperty(window, BINDING_NAME);

const send: Transport["send"] = (channel, args) => post({ kind: "send", channel, args });
const openRequests = new Map<number, (answer: Answer) => void>();

function settle(id: number, answer: Answer): void {
  openRequests.get(id)?.(answer);
  openRequests.delete(id);
}

/** Without an id nobody waits for the message that was lost. */
function failParcel(id: number | undefined, error: Error): void {
  if (id === undefined) console.error(error);
  else settle(id, { failure: error.message });
}

function post(message: PageMessage): void {
  const parcel = pack(message);
  if (parcel.bytes.length === 0) return binding(pageConfig.secret + parcel.text);
  const id = message.kind === "invoke" ? message.id : undefined;
  sendParcel(pageConfig.secret, parcel).catch((error: Error) => failParcel(id, error));
}

function valueOf({ value, failure }: Answer): unknown {
  if (failure !== undefined) throw new Error(failure);
  return value;
}

const transport: Transport = {
  send,
  invoke: async (channel, args) => {
    // Random, so that a late answer to the document before a reload is not taken for ours.
    const id = Math.random();
    const answer = new Promise<Answer>((resolve) => openRequests.set(id, resolve));
    post({ kind: "invoke", id, channel, args });
    return valueOf(await answer);
  },
  invokeSync: (channel, args) => {
    const request = new XMLHttpRequest();
    request.open("POST", SYNC_PATH, false);
    request.send(pageConfig.secret + encode({ kind: "invokeSync", channel, args } satisfies PageMessage));
    return valueOf(decode(request.responseText) as Answer);
  },
};

const disk = {
  listFolder: (path) => transport.invoke("shell.listFolder", [path]),
  describePath: (folder, typed) => transport.invoke("shell.describePath", [folder, typed]),
} as Disk;

function receive(text: string, bytes?: Uint8Array[]): void {
  const message = decode(text, bytes) as ShellMessage;
  if (message.kind === "event") relayMainEvent(message.event, message.args);
  else if (message.kind === "accelerators") pageConfig.accelerators = message.accelerators;
  else if (message.kind === "menu") drawMenu(message, (id) => post({ kind: "menuChoice", id }));
  else if (message.kind === "answer") settle(message.id, message);
  else {
    collectParcel(pageConfig.secret, message.ticket).then(
      (parcel) => receive(parcel.text, parcel.bytes),
      (error: Error) => failParcel(message.answerId, error),
    );
  }
}

/** The menu's keys, for presses that the page leaves alone. F10 shows the menu, as there is no menu bar. */
function handleKey(event: KeyboardEvent, isMac: boolean): void {
  if (event.defaultPrevented || event.isComposing || event.getModifierState("AltGraph")) return;
  const accelerator = [...pageConfig.accelerators, "F10"].find((item) => matchesAccelerator(event, item, isMac));
  const isEditing = event.target instanceof HTMLElement && event.target.isContentEditable;
  if (accelerator || isBrowserShortcut(event, isMac, isEditing)) event.preventDefault();
  if (accelerator) post(accelerator === "F10" ? { kind: "menuWanted" } : { kind: "accelerator", accelerator });
}

/** The window hears nothing of a key that is pressed in a frame. It gets those that the frame leaves alone. */
function passOnKey(event: KeyboardEvent): void {
  if (event.defaultPrevented || event.isComposing || event.getModifierState("AltGraph")) return;
  if (!window.top?.dispatchEvent(new KeyboardEvent(FRAME_KEY, event))) event.preventDefault();
}

/** Chromium would open a browser window; the main process decides instead. */
function handleLinkClick(event: MouseEvent): void {
  const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement);
  if (event.defaultPrevented || event.button > 1 || !link?.href || link.hasAttribute("download")) return;
  const wantsWindow =
    link.target === "_blank" || event.ctrlKey || event.metaKey || event.shiftKey || event.button === 1;
  if (link.origin === PAGE_ORIGIN && !wantsWindow) return;
  event.preventDefault();
  if (!link.isContentEditable) post({ kind: "open", url: link.href });
}

/** Listens after every listener that the page has put on the window, whenever it did so. */
function listenLast<Type extends keyof WindowEventMap>(type: Type, listener: (event: WindowEventMap[Type]) => void) {
  const moveToEnd = () => {
    window.removeEventListener(type, listener);
    window.addEventListener(type, listener);
  };
  window.addEventListener(type, moveToEnd, true);
}

/**
 * The system's frame closes a page that doesn't object. This one always does, and has the main process close it as any
 * other. Chromium hears objections only after the person has used the page, and before that there is nothing to lose.
 */
function holdFrame(): void {
  // A page that goes elsewhere, or loads again, is told of its end too, and more than once.
  let isLeaving = false;
  window.navigation.addEventListener("navigate", ({ destination, downloadRequest }) => {
    isLeaving = !destination.sameDocument && downloadRequest === null;
  });
  window.addEventListener("beforeunload", (event) => {
    if (isLeaving) return;
    event.preventDefault();
    post({ kind: "closeWanted" });
  });
}

function installBridge(switches: string[]): void {
  const orvApp = createOrvApp(transport, switches);
  exposeOrvApp(orvApp);
  Object.defineProperty(window, RECEIVER_NAME, { value: receive });
  Object.defineProperty(window, FILE_DIALOG_NAME, {
    value: (request: FileDialogRequest) => new DrawnFileDialog(request, disk).show(),
  });
  holdFrame();
  listenLast("keydown", (event) => handleKey(event, orvApp.platform.isMac));
  window.addEventListener(FRAME_KEY, (event) => handleKey(event as KeyboardEvent, orvApp.platform.isMac));
  listenLast("click", handleLinkClick);
  listenLast("auxclick", handleLinkClick);
  window.open = (url = "") => {
    post({ kind: "open", url: new URL(url, location.href).href });
    return null;
  };
}

listenLast("dragover", refuseDrop);
listenLast("drop", refuseDrop);
if (window === window.top) {
  const { bridge } = pageConfig;
  if ("loginOrigin" in bridge) {
    installLoginRelay(bridge.loginOrigin, send);
    const isMac = navigator.userAgent.includes("Macintosh");
    listenLast("keydown", (event) => isBrowserShortcut(event, isMac, false) && event.preventDefault());
  } else if (location.origin === PAGE_ORIGIN && !location.href.startsWith(BLANK_PAGE_URL)) {
    // The blank page may come late. It would take it for a wish to close the window that our page is to take its place.
    installBridge(bridge.switches);
  }
} else if (self.origin === PAGE_ORIGIN) {
  // Not the location's, which is null in a frame's first, blank document. Chromium may keep that window for our page.
  listenLast("keydown", passOnKey);
}

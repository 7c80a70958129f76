import { delay, getSealedWindow, Locker, openSealedPage } from "../../../base/index.ts";
import type { Editor } from "../editor/Editor.ts";
import type { ScriptAddresses } from "../editor/EditorOptions.ts";
import { t } from "../locale/i18n.ts";
import { createElement } from "../utils/dom.ts";
import { DRAWING_FRAME_URL, getDrawingScripts } from "../utils/packagedScripts.ts";
import { keepShapes } from "./flattenSvg.ts";
import {
  BEGIN_MESSAGE,
  type DiagramKind,
  type DrawingAnswer,
  type DrawingRequest,
  type DrawingTheme,
  type FrameRequest,
  READY_MESSAGE,
} from "./drawingRequests.ts";

type Drawn = Exclude<DrawingAnswer, { failure: string }>;

/** Scripts may come over a slow network. */
const LOAD_TIMEOUT_MS = 30_000;
/** The frame's word that it is ready may come a little after its load. */
const READY_DELAY_MS = 3000;
/** Honest drawings take some tenths of a second. */
const DRAW_TIMEOUT_MS = 5000;
/** On a slow device, large ones take as long as that. */
const PATIENT_TIMEOUT_MS = 20_000;
/** In characters. More would hold up the page that shows it. */
const MOST_MARKUP = 3_000_000;

/** The ground's, which may be one of the host's own, inside "light-mode" or "dark-mode". */
export function getDrawingTheme({ rootElement, themeMode, mediaQueryList }: Editor): DrawingTheme {
  const ground = rootElement.closest(".light-mode, .dark-mode");
  const isDark = ground ? ground.matches(".dark-mode") : themeMode === "auto" && mediaQueryList.matches;
  return isDark ? "dark" : "default";
}

/** The next message's data; nothing when none comes in time. */
function nextMessage<Data>(
  target: Window | MessagePort,
  timeoutMs: number,
  isExpected: (event: MessageEvent<Data>) => boolean = () => true,
): Promise<Data | undefined> {
  return new Promise((resolve) => {
    const end = (data?: Data) => {
      clearTimeout(timer);
      target.removeEventListener("message", listener);
      resolve(data);
    };
    const listener = (event: Event) =>
      isExpected(event as MessageEvent<Data>) && end((event as MessageEvent<Data>).data);
    const timer = setTimeout(end, timeoutMs);
    target.addEventListener("message", listener);
  });
}

/** Whoever wants a drawing: an editor, or a host that has none open. */
export interface Drawer {
  options: {
    cdn?: ScriptAddresses;
    /** An export shows all at once. It waits longer for a drawing, which could be missing in the file for good. */
    disableLazyLoading?: boolean;
  };
}

const queue = new Locker();
/** Such drawings take seconds. They line up here first, so that any other one waits for no more than one of them. */
const plantumlQueue = new Locker();
let frame: HTMLIFrameElement | undefined;

/**
 * Browsers give all frames without an origin one process, which ends when the last of them goes. So the files that are
 * shown in some go for a moment, when a source whose own frame is gone still holds them up.
 */
function endSharedProcess(): void {
  const frames = Array.from(document.querySelectorAll("iframe[sandbox='']"), (shown) => {
    const place = document.createComment("");
    shown.replaceWith(place);
    return { shown, place };
  });
  for (const { shown, place } of frames) place.replaceWith(shown);
}

/**
 * Opens the hidden page in which all drawings are made. A drawing's source comes from anybody, and some sources never come
 * to an end. The sandbox gives the frame an origin of its own and thereby a process of its own, so that the page stays
 * alive and can remove it. A browser would put a second such frame into the same process.
 */
async function openFrame(cdn: ScriptAddresses | undefined, isRepeated = false): Promise<HTMLIFrameElement> {
  const opened = createElement("iframe", ["editor-render-frame"]);
  const toFullUrl = (url: string) => new URL(url, location.href).href;
  const scriptUrl = toFullUrl(DRAWING_FRAME_URL);
  const allowed = Object.values(getDrawingScripts(cdn)).flatMap((scripts) => scripts.map(({ url }) => toFullUrl(url)));
  // On top of the page's own policy, which the frame inherits.
  const scriptSources = ["'wasm-unsafe-eval'", scriptUrl, ...allowed].join(" ");
  const policy = `default-src 'none'; script-src ${scriptSources}; style-src 'unsafe-inline'`;
  openSealedPage(opened, policy, `<script crossorigin src='${scriptUrl}'></script>`);
  const ready = nextMessage<unknown>(
    window,
    LOAD_TIMEOUT_MS,
    ({ source, data }) => source === getSealedWindow(opened) && data === READY_MESSAGE,
  );
  let hasLoaded = false;
  const loaded = new Promise((resolve) => opened.addEventListener("load", resolve)).then(() => (hasLoaded = true));
  // By then a script that has not run has failed.
  if (await Promise.race([ready, loaded.then(() => delay(READY_DELAY_MS))])) return opened;
  opened.remove();
  if (!hasLoaded && !isRepeated) {
    endSharedProcess();
    return openFrame(cdn, true);
  }
  throw new URIError(`The script ${scriptUrl} didn't load correctly.`);
}

async function draw(drawer: Drawer, errorPrefix: string, request: DrawingRequest, isRepeated = false): Promise<Drawn> {
  const { cdn, disableLazyLoading: isExport } = drawer.options;
  const scripts = getDrawingScripts(cdn)[request.kind];
  if (!frame?.isConnected) frame = await openFrame(cdn);
  const { port1, port2 } = new MessageChannel();
  port1.start();
  getSealedWindow(frame)?.postMessage({ scripts, request } satisfies FrameRequest, "*", [port2]);
  let answer = await nextMessage<DrawingAnswer | typeof BEGIN_MESSAGE>(port1, LOAD_TIMEOUT_MS);
  const hasBegun = !!answer;
  const drawTimeoutMs = isExport || request.kind === "plantuml" ? PATIENT_TIMEOUT_MS : DRAW_TIMEOUT_MS;
  if (answer === BEGIN_MESSAGE) answer = await nextMessage<DrawingAnswer>(port1, drawTimeoutMs);
  port1.close();
  if (!answer) frame.remove();
  // Something else in the same process held it up, such as a file that was to be shown.
  if (!hasBegun && !isRepeated) return draw(drawer, errorPrefix, request, true);
  let failure = t("common.drawingTooSlow");
  if (typeof answer === "object") {
    if ("failure" in answer) ({ failure } = answer);
    else if (!("svg" in answer) || answer.svg.length <= MOST_MARKUP) return answer;
  }
  throw new Error(`${errorPrefix}\n${failure}`.trimStart());
}

/**
 * Has a source drawn where it can do no harm. The answer has been in foreign hands.
 * @param isNeeded Asked when its turn has come: the source may have been typed on.
 * @throws The renderer's message after the prefix, also for a source that takes too long.
 */
export function drawInFrame(
  drawer: Drawer,
  errorPrefix: string,
  request: DrawingRequest,
  isNeeded = () => true,
): Promise<Drawn> {
  const takeTurn = () =>
    queue.run(() => {
      if (!isNeeded()) throw new Error("The drawing is not needed any more.");
      return draw(drawer, errorPrefix, request);
    });
  return request.kind === "plantuml" ? plantumlQueue.run(takeTurn) : takeTurn();
}

/** The markup of a diagram, safe for the page. PlantUML has one look, for white paper. */
export async function drawDiagram(
  drawer: Drawer,
  kind: DiagramKind,
  code: string,
  theme: DrawingTheme,
  isNeeded?: () => boolean,
): Promise<string> {
  const answer = await drawInFrame(drawer, t(`${kind}.invalid`), { kind, code, theme }, isNeeded);
  return keepShapes("svg" in answer ? answer.svg : "");
}

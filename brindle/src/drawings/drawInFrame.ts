import { fetchScript, Locker, openSealedPage } from "../../../base/index.ts";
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
} from "./drawingRequests.ts";

type Drawn = Exclude<DrawingAnswer, { failure: string }>;

/** On a busy machine a frame takes seconds to open, and to read the scripts that it is given. */
const LOAD_TIMEOUT_MS = 30_000;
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
function nextMessage<Data>(port: MessagePort, timeoutMs: number): Promise<Data | undefined> {
  return new Promise((resolve) => {
    const timer = setTimeout(resolve, timeoutMs);
    const listener = ({ data }: MessageEvent<Data>) => {
      clearTimeout(timer);
      resolve(data);
    };
    port.addEventListener("message", listener, { once: true });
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

interface Frame {
  element: HTMLIFrameElement;
  /** The window in which its script runs. */
  sealed: Window;
}

const queue = new Locker();
/** Such drawings take seconds. They line up here first, so that any other one waits for no more than one of them. */
const plantumlQueue = new Locker();
let frame: Frame | undefined;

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
 * to an end: the page stays alive and can remove it. A browser would put a second such frame into the same process.
 */
async function openFrame(isRepeated = false): Promise<Frame> {
  const element = createElement("iframe", ["editor-render-frame"]);
  const sealed = await openSealedPage(element, await fetchScript(DRAWING_FRAME_URL), LOAD_TIMEOUT_MS);
  if (sealed) return { element, sealed };
  element.remove();
  if (isRepeated) throw new Error("The frame for drawings didn't open.");
  endSharedProcess();
  return openFrame(true);
}

async function draw(
  isExport: boolean | undefined,
  errorPrefix: string,
  message: FrameRequest,
  isRepeated = false,
): Promise<Drawn> {
  if (!frame?.element.isConnected) frame = await openFrame();
  const { port1, port2 } = new MessageChannel();
  port1.start();
  frame.sealed.postMessage(message, "*", [port2]);
  let answer = await nextMessage<DrawingAnswer | typeof BEGIN_MESSAGE>(port1, LOAD_TIMEOUT_MS);
  const hasBegun = !!answer;
  const drawTimeoutMs = isExport || message.request.kind === "plantuml" ? PATIENT_TIMEOUT_MS : DRAW_TIMEOUT_MS;
  if (answer === BEGIN_MESSAGE) answer = await nextMessage<DrawingAnswer>(port1, drawTimeoutMs);
  port1.close();
  if (!answer) frame.element.remove();
  // Something else in the same process held it up, such as a file that was to be shown.
  if (!hasBegun && !isRepeated) return draw(isExport, errorPrefix, message, true);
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
export async function drawInFrame(
  { options: { cdn, disableLazyLoading: isExport } }: Drawer,
  errorPrefix: string,
  request: DrawingRequest,
  isNeeded = () => true,
): Promise<Drawn> {
  // The frame's own comes beside them. Who opens the frame hears of a failure.
  fetchScript(DRAWING_FRAME_URL).catch(() => {});
  // Before its turn: they may come over a slow network.
  const scripts = await Promise.all(
    getDrawingScripts(cdn)[request.kind].map(async (script) => ({ ...script, code: await fetchScript(script.url) })),
  );
  const takeTurn = () =>
    queue.run(() => {
      if (!isNeeded()) throw new Error("The drawing is not needed any more.");
      return draw(isExport, errorPrefix, { scripts, request });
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

import { delay, Locker } from "../../../../../base/index.ts";
import { assert } from "../../../../../commons/index.ts";
import type { Editor } from "../../../editor/Editor.ts";
import { createElement } from "../../../utils/dom.ts";
import type { ScriptSource } from "../../../utils/packagedScripts.ts";
import { flattenSvg } from "./flattenSvg.ts";

/** On top of the page's own policy, which the frame inherits. */
const FRAME_POLICY = "default-src 'none'; script-src *; style-src 'unsafe-inline'";

/** Drawings are measured and shown in a font that the frame and a picture file have too. */
export const DRAWING_FONT = "system-ui, sans-serif";

export type DrawingTheme = "dark" | "default";

export function getDrawingTheme({ themeMode, mediaQueryList }: Editor): DrawingTheme {
  return themeMode === "dark" || (themeMode === "auto" && mediaQueryList.matches) ? "dark" : "default";
}

function loadScript(page: Document, { url, integrity }: ScriptSource): Promise<void> {
  return new Promise((resolve, reject) => {
    const script = Object.assign(page.createElement("script"), { integrity, crossOrigin: "anonymous", src: url });
    script.addEventListener("load", () => resolve());
    script.addEventListener("error", () => reject(new URIError(`The script ${url} didn't load correctly.`)));
    page.head.append(script);
  });
}

/**
 * A hidden page of its own for a renderer, made on first use. A diagram's source comes from anybody and can ask for
 * styles, ids, links and handlers: there they meet no note and no network, and only plain shapes come out.
 */
export class RenderFrame<Globals> {
  private readonly queue = new Locker();
  private page: Document | undefined;

  constructor(private readonly className: string) {}

  /**
   * `paint` puts an SVG into the holder; the answer is its markup, safe for the page.
   * @throws URIError when a script does not load, else an error with the renderer's message after the prefix.
   */
  draw(
    scripts: ScriptSource[],
    errorPrefix: string,
    paint: (globals: Globals, holder: HTMLElement) => void,
  ): Promise<string> {
    return this.queue.run(async () => {
      const page = (this.page ??= await this.open(scripts));
      // A note full of diagrams lets the page breathe between them.
      await delay(0);
      try {
        const holder = page.body.appendChild(page.createElement("div"));
        paint(page.defaultView as Globals, holder);
        const svg = holder.querySelector("svg");
        if (!svg) throw new Error("nothing to draw");
        return flattenSvg(svg);
      } catch (error) {
        // The frame's errors are no instances of this page's classes, and the parsers throw plain records.
        const { str, message } = Object(error) as { str?: string; message?: string };
        throw new Error(`${errorPrefix}\n${str ?? message ?? String(error)}`, { cause: error });
      } finally {
        page.body.replaceChildren();
      }
    });
  }

  private async open(scripts: ScriptSource[]): Promise<Document> {
    const frame = createElement("iframe", ["editor-render-frame", this.className]);
    frame.inert = true;
    frame.srcdoc = `<!doctype html><meta http-equiv="Content-Security-Policy" content="${FRAME_POLICY}">`;
    await new Promise((resolve) => document.body.appendChild(frame).addEventListener("load", resolve));
    try {
      const page = frame.contentDocument;
      assert(page, "the frame has no page");
      for (const script of scripts) await loadScript(page, script);
      return page;
    } catch (error) {
      frame.remove();
      throw error;
    }
  }
}

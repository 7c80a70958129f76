/*
 * Passes code to a single worker and hands the coloured HTML to the listener given at
 * construction. The editor's and block's ids travel with the request and come back in the answer,
 * so no list of open requests is kept.
 */
import type { Editor } from "../../editor/Editor.ts";
import { getScriptSource, HIGHLIGHT_WORKER_URL } from "../../utils/packagedScripts.ts";
import type { HighlightWorkerMessage } from "./HighlightWorkerMessage.ts";

type ReplyListener = (editorId: string, blockId: string, html: string) => void;

/** The page's end of the highlighting worker, which it starts for the first request. */
export class HighlightClient {
  private worker: Worker | null = null;

  constructor(private readonly onReply: ReplyListener) {}

  highlightCodeBlock(editor: Editor, blockId: string, language: string, code: string): void {
    if (!this.worker) this.start(editor);
    this.post({ type: "highlight", id: `${editor.id}/${blockId}`, language, code });
  }

  private start({ options: { cdn } }: Editor): void {
    const worker = (this.worker = new Worker(HIGHLIGHT_WORKER_URL));
    worker.addEventListener("message", ({ data }: MessageEvent<HighlightWorkerMessage | null>) => {
      if (data?.type !== "highlightResult") return;
      // Undoes the joining in highlightCodeBlock: "e1/b2" gives "e1" and "b2". Neither id may
      // contain a slash.
      const [editorId = "", blockId = ""] = data.id.split("/");
      this.onReply(editorId, blockId, data.html);
    });
    // Its script may not have loaded: the next request starts another.
    worker.addEventListener("error", () => {
      worker.terminate();
      // A late error of an older worker must not drop its successor.
      if (this.worker === worker) this.worker = null;
    });
    const sources = [getScriptSource(cdn, "prismCore"), getScriptSource(cdn, "prismLoader")];
    // Made absolute here, because the worker would resolve a relative address against its own
    // script.
    this.post({ type: "init", scripts: sources.map(({ url }) => new URL(url, document.baseURI).href) });
  }

  private post(message: HighlightWorkerMessage): void {
    this.worker?.postMessage(message);
  }
}

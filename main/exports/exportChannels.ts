import { convertToValidFilename, ExportProgressCode, toErrorMessage } from "../../base/index.ts";
import type { ExportOptions } from "../bridge/OrvApp.ts";
import { askWhereToSave } from "../files/askWhereToSave.ts";
import { writeWholeFile } from "../files/writeWholeFile.ts";
import { assert } from "../ipc/assert.ts";
import { callPageFunction } from "../ipc/callPageFunction.ts";
import { handleApi } from "../ipc/handleApi.ts";
import type { PrintOptions, ShellWindow } from "../shell/Shell.ts";
import type { MainContext } from "../start/MainContext.ts";
import { captureNote } from "./captureNote.ts";
import { withExportView } from "./withExportView.ts";

const PDF_WIDTH_PX = 645;
const PHOTO_WIDTH_PX = 600;
const MARKDOWN_WRITING = 50;
/** By `marginsType`: the default, none, the least. */
const MARGIN_INCHES = [0.4, 0, 0.1];

type NoteRequest = [category: string, kbGuid: string, docGuid: string, title: string, options: ExportOptions];

/** One export, from the request to the last word to the page that asked for it. */
class ExportJob {
  private readonly sender: ShellWindow;

  constructor(
    private readonly context: MainContext,
    sender: ShellWindow | undefined,
    private readonly callback: string | undefined,
    private readonly toArguments: (code: number) => unknown[],
  ) {
    assert(sender, "the page has no window");
    this.sender = sender;
  }

  report(code: number): void {
    if (!this.callback) return;
    callPageFunction(this.sender, this.callback, ...this.toArguments(code)).catch(() => {
      // The page no longer listens; the export goes on without it.
    });
  }

  /** `write` gives the file that it has written, or the empty text when the person has cancelled. */
  async run(write: (sender: ShellWindow) => Promise<string>): Promise<void> {
    try {
      const path = await write(this.sender);
      if (path) this.context.shell.showItemInFolder(path);
      this.report(path ? ExportProgressCode.Done : ExportProgressCode.Cancelled);
    } catch (error) {
      if (error instanceof DOMException && error.name === "AbortError")
        return this.report(ExportProgressCode.Cancelled);
      this.context.log.error("failed to export: ", error);
      this.sender.evaluate(`console.error(${JSON.stringify(toErrorMessage(error))})`).catch(() => {
        // The page is gone, and the file log has the failure.
      });
      this.report(ExportProgressCode.Failed);
    }
  }

  askForPath(title: string, ext: string): Promise<string> {
    const cleaned = title.replace(/[\\/<>:"|?*]/g, "");
    const name = `${convertToValidFilename(ext === "md" ? cleaned.replace(/\.md$/, "") : cleaned)}.${ext}`;
    return askWhereToSave(this.context.shell, this.sender, name, [{ name: ext, extensions: [ext] }]);
  }
}

function toPrintOptions({ pageSize = "A4", marginsType = 0, landscape, printBackground }: ExportOptions): PrintOptions {
  return {
    pageSize,
    marginInches: MARGIN_INCHES[marginsType] ?? 0,
    landscape: !!landscape,
    printBackground: !!printBackground,
  };
}

function exportNote(
  context: MainContext,
  sender: ShellWindow | undefined,
  ext: "pdf" | "png",
  request: NoteRequest,
  signal: AbortSignal,
): Promise<void> {
  const [category, kbGuid, docGuid, title, options] = request;
  const job = new ExportJob(context, sender, options.progressCallback, (code) => [code, docGuid]);
  const isPdf = ext === "pdf";
  const look = isPdf
    ? ({ exportType: "pdf", colorTheme: "default", systemTheme: "light" } as const)
    : ({
        exportType: "photo",
        colorTheme: options.theme ?? "default",
        systemTheme: options.systemTheme ?? "light",
      } as const);
  const width = isPdf ? PDF_WIDTH_PX : (options.width ?? PHOTO_WIDTH_PX);
  const save = async (window: ShellWindow, heightPx: number) => {
    job.report(ExportProgressCode.NoteLoaded);
    const path = await job.askForPath(title, ext);
    if (!path) return "";
    // The last percent is the file's.
    const reportScreen = (part: number) => job.report(Math.floor(10 + 89 * part));
    const bytes = await (isPdf
      ? window.printToPdf(toPrintOptions(options))
      : captureNote(window, heightPx, reportScreen));
    signal.throwIfAborted();
    await writeWholeFile(path, bytes);
    return path;
  };
  job.report(ExportProgressCode.Started);
  return job.run((parent) =>
    withExportView(context, parent, { category, docGuid, kbGuid, ...look }, width, signal, save),
  );
}

/** Exports answer at once, and report through a function of the page. "Done" means that the whole file is on disk. */
export function registerExportChannels(context: MainContext): void {
  /** By note. */
  const running = new Map<string, AbortController>();
  const start = (ext: "pdf" | "png", sender: ShellWindow | undefined, request: NoteRequest) => {
    const [, , docGuid] = request;
    const ending = new AbortController();
    const exporting = exportNote(context, sender, ext, request, ending.signal);
    running.set(docGuid, ending);
    // A later export of the note may run still.
    void exporting.finally(() => running.get(docGuid) === ending && running.delete(docGuid));
  };
  handleApi(context, "exportPdf", (sender, ...request: NoteRequest) => start("pdf", sender, request));
  handleApi(context, "exportPhoto", (sender, ...request: NoteRequest) => start("png", sender, request));
  handleApi(context, "cancelExport", (_sender, docGuid: string) => running.get(docGuid)?.abort());

  handleApi(
    context,
    "exportMarkdown",
    (sender, title: string, text: string, docGuid: string, options: ExportOptions) => {
      const job = new ExportJob(context, sender, options.progressCallback, (code) => [code, docGuid]);
      job.report(ExportProgressCode.Started);
      return job.run(async () => {
        const path = await job.askForPath(title, "md");
        if (!path) return "";
        job.report(MARKDOWN_WRITING);
        await writeWholeFile(path, text);
        return path;
      });
    },
  );

  handleApi(
    context,
    "saveFile",
    (sender, name: string, data: Uint8Array, id1: string, id2: string, callback: string) => {
      const job = new ExportJob(context, sender, callback, (code) => [id1, id2, code]);
      return job.run(async (window) => {
        const path = await askWhereToSave(context.shell, window, name);
        if (!path) return "";
        let reported: number = ExportProgressCode.Started;
        job.report(reported);
        await writeWholeFile(path, data, (percent) => percent !== reported && job.report((reported = percent)));
        return path;
      });
    },
  );
}

import { observable, runInAction } from "mobx";
import { extractFileName, Logger } from "../../../base/index.ts";
import { OrvSdkError } from "../../../sdk/index.ts";
import { guardUploads } from "../../store/tabs/runningUploads.ts";
import { formatText } from "../../texts/intl.ts";
import { closeSnackbar, showSnackbar } from "../../uikit/notices/bus.ts";
import { toast } from "../../uikit/notices/toast.ts";
import { importFile, type ImportTarget, MAX_WORD_BYTES } from "./importFile.ts";
import { ImportFilesSnackbar, type ImportProgress } from "./ImportFilesSnackbar.tsx";
import { describeFailure } from "../../uikit/notices/describeFailure.ts";

const CLOSE_DELAY_MS = 3000;

const FILTERS = {
  Markdown: { nameId: "importFiles.markdownFiles", extensions: ["md"] },
  Word: { nameId: "importFiles.wordFiles", extensions: ["doc", "docx"] },
  Html: { nameId: "importFiles.htmlFiles", extensions: ["html", "htm"] },
  Txt: { nameId: "importFiles.textFiles", extensions: ["txt"] },
} as const;

export type ImportFileType = keyof typeof FILTERS;

/** Imports one file after the other while a notice shows how far it is. A failure does not stop the others. */
async function importFiles(paths: string[], target: ImportTarget): Promise<void> {
  const key = `import-files-${Date.now()}`;
  const close = () => closeSnackbar(key);
  const progress = observable<ImportProgress>({ current: { name: "", percentage: 0 }, failures: [] });
  const anchorOrigin = { vertical: "bottom", horizontal: "right" } as const;
  void showSnackbar(<ImportFilesSnackbar progress={progress} onClose={close} />, {
    key,
    anchorOrigin,
    variant: "default",
    className: "lasting",
    persist: true,
  });

  let tooLargeCount = 0;
  for (const [index, path] of paths.entries()) {
    const current = { name: extractFileName(path), percentage: Math.ceil((100 * index) / paths.length) };
    runInAction(() => (progress.current = current));
    try {
      await importFile(path, target);
    } catch (err) {
      Logger.error("failed to import a file", { err });
      let message = describeFailure(err);
      if (OrvSdkError.isUploadFileExceedLimitError(err)) {
        tooLargeCount++;
        message = formatText("error.uploadFile.exceedLimit", { size: MAX_WORD_BYTES / 1_000_000 });
        void toast.error(message);
      }
      runInAction(() =>
        progress.failures.push(message.includes(current.name) ? message : `${current.name}: ${message}`),
      );
    }
  }
  runInAction(() => (progress.current = undefined));
  if (progress.failures.length === 0 || tooLargeCount === paths.length) setTimeout(close, CLOSE_DELAY_MS);
}

/** Asks for files of one kind and makes a note of each. */
export async function importFilesToFolder(target: ImportTarget, kind: ImportFileType): Promise<void> {
  const { nameId, extensions } = FILTERS[kind];
  const filter = { name: formatText(nameId), extensions: [...extensions] };
  const paths = await window.orvApp.utils.shell.showOpenDialog([filter], ["multiSelections"]);
  if (!paths) return;
  const importing = importFiles(paths, target);
  const release = guardUploads({ editor: { isUploading: () => true, keepUploads: () => importing } });
  await importing.finally(release);
}

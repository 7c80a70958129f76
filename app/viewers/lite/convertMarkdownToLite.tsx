import { markdownToHtml } from "../../../base/index.ts";
import Button from "@mui/material/Button";
import IconButton from "@mui/material/IconButton";
import { X } from "lucide-react";
import { doc2markdown, escapeMarkdownText, FrontMatter, html2Doc } from "../../../commons/index.ts";
import type { DocEntity } from "../../../sdk/index.ts";
import type { AppStore } from "../../store/AppStore.ts";
import { formatText } from "../../texts/intl.ts";
import { markdownToText } from "../../store/notes/liteMarkdown.ts";
import { extractNoteTitle } from "../../store/notes/noteKinds.ts";
import { closeCancelUpgradeSnackbar, getSnackbarKey } from "../../store/notes/upgradeSnackbar.ts";
import { queryNoteCloseable } from "../../store/tabs/noteCommands.ts";
import { tellOtherWindows } from "../body/saveBody.ts";
import { processHtmlForMarkdown } from "./cleanHtml.ts";
import { showSnackbar } from "../../uikit/notices/bus.ts";
import { toastOnError } from "../../uikit/notices/toast.ts";
import { TransitionUp } from "../../uikit/notices/transitions.tsx";
import { getNoteKbServices } from "../../viewkit/noteKb.ts";

function htmlToMarkdown(html: string): string | undefined {
  const doc = html2Doc(processHtmlForMarkdown(html), { convertFont: false, convertList: true });
  return doc && doc2markdown(doc, { keepImageSize: true });
}

function withHeading(source: string, title: string): string {
  const { text: frontMatter } = new FrontMatter(source);
  const markdown = source.slice(frontMatter.length);
  const heading = `# ${escapeMarkdownText(title)}`;
  const [first = "", ...rest] = markdown.trim().split("\n");
  const hasHeading = first.trimEnd().endsWith(heading);
  return frontMatter + (hasHeading ? [heading, ...rest].join("\n") : `${heading}\n${markdown}`);
}

function offerUndo(note: DocEntity, undo: () => Promise<void>): void {
  const close = () => closeCancelUpgradeSnackbar(note);
  void showSnackbar(formatText("message.successfullyUpgraded"), {
    key: getSnackbarKey(note.docGuid),
    variant: "success",
    persist: true,
    anchorOrigin: { vertical: "bottom", horizontal: "center" },
    TransitionComponent: TransitionUp,
    action: (
      <>
        <Button color="inherit" size="small" onClick={() => toastOnError(undo().then(close))}>
          {formatText("button.cancelUpgrade")}
        </Button>
        <IconButton color="inherit" size="small" aria-label={formatText("dialog.close")} onClick={close}>
          <X size={16} />
        </IconButton>
      </>
    ),
  });
}

/**
 * Turns a legacy note into a lite one, and offers to undo that.
 * @param source The text of a Markdown note; without it the stored page is converted.
 */
export async function convertMarkdownToLite(store: AppStore, note: DocEntity, source?: string): Promise<void> {
  const { docGuid, type, abstractText = "" } = note;
  const { docApi } = getNoteKbServices(store, note);
  const html = await docApi.getHtml(docGuid);
  // All stay, whether the Markdown shows them or not: the old page needs them if it comes back.
  const resourceNames = await docApi.getResources(docGuid);
  const markdown = source ?? htmlToMarkdown(html);
  if (markdown === undefined) return;

  const save = async (page: string, text: string, kind = "", basedOn?: string) => {
    const options = { type: kind, password: store.getCertPassword(note.kbGuid), ignoreDataModified: true, basedOn };
    const saved = await docApi.saveHtml(docGuid, page, text, resourceNames, options);
    tellOtherWindows(note);
    store.noteList.updateNote(saved);
    return saved.dataMd5;
  };
  const title = extractNoteTitle(note);
  const readable = markdown.slice(new FrontMatter(markdown).text.length);
  const text = markdownToText(readable, { removeTitle: true, title });
  const upgraded = await save(markdownToHtml(withHeading(markdown, title)), text, "lite/markdown");
  offerUndo(note, async () => {
    // Has the lite view save now, and not over the old page when it goes.
    if (await queryNoteCloseable(docGuid)) await save(html, abstractText, type, upgraded);
  });
}

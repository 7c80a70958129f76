// The one script of a legacy note's page. The build makes it a file of its own, and the page's policy lets no other run.
import "../../../../scripts/polyfills.mjs";
import { closeFind, find, findNext, isMarked, replace, showHit } from "./findInPage.ts";
import { getHeadingOffset } from "./headings.ts";
import { type Answers, listen, post } from "./host.ts";
import { drawMindMap } from "./mindMap.ts";
import { NotePage } from "./NotePage.ts";
import { OUTLINE_CLASS, startOutline, unfoldAll } from "./outline.ts";
import { exec, removeShadowingNames, sanitize } from "./pageDom.ts";
import { listenToPerson } from "./pageEvents.ts";
import { installLook, keepTextReadable, setDarkMode, setParagraphSpacing, setThemeMode } from "./pageLook.ts";
import { installView } from "./pageView.ts";
import { insertTransfer, readClipboard } from "./pasting.ts";
import type { Handlers, PageWindow, ToPage } from "./protocol.ts";
import { readLines, readMarkdown } from "./readLines.ts";
import { getShownRoot, showInstead } from "./readingView.ts";
import { setUserAvatar } from "./signTick.ts";
import { runCommand } from "./styleCommands.ts";

function createHandlers(page: NotePage): Handlers<ToPage> {
  const atCaret = (change: () => unknown) =>
    page.edit(() => {
      page.focus();
      change();
    });
  const replaceHits = ({ keyword, replaceContent }: ToPage["replace"], all: boolean) => {
    page.edit(() => replace(keyword, replaceContent, all));
    // An edit shows the caret, Firefox only a moment later, but the next key replaces this one.
    requestAnimationFrame(showHit);
  };
  return {
    setReadOnly: ({ readOnly, needEditorFocus }) => page.switchMode(readOnly, needEditorFocus),
    setParagraphSpacing,
    setThemeMode,
    setDarkMode: () => setDarkMode(true),
    closeDarkMode: () => setDarkMode(false),
    changeAutoEditByDblclick: ({ autoEditByDblclick }) => (page.autoEditByDblclick = autoEditByDblclick),
    setUserAvatar,
    setHotkeys: ({ hotkeys }) => (page.hotkeys = hotkeys),
    find: ({ keyword }) => find(keyword),
    findNext: ({ keyword }) => findNext(keyword),
    // A kept text is marked first: nobody is to replace what they haven't seen.
    replace: (texts) => (isMarked(texts.keyword) ? replaceHits(texts, false) : find(texts.keyword)),
    replaceAll: (texts) => replaceHits(texts, true),
    closeFind,
    selectAll() {
      page.focus();
      getSelection()?.selectAllChildren(getShownRoot());
    },
    // The view has given the frame the focus, but on a busy machine its owner may write elsewhere by now.
    focus: ({ isSelectStart }) => document.hasFocus() && page.focus(isSelectStart),
    executeCommand({ command, params }) {
      if (command !== "uploadImagesBySrcFinished") return atCaret(() => runCommand(command, params));
      // The person may have moved on, or gone back to reading, while the pictures were fetched.
      runCommand(command, params);
      page.markModified();
    },
    async showMindMap({ isShowMindMap, title }) {
      if (isShowMindMap) return showInstead(drawMindMap(title));
      await page.showNote();
      // The hidden text has lost the keys, though its frame has them.
      if (document.hasFocus()) page.focus();
    },
    copy() {
      page.focus();
      exec("copy");
    },
    cut: () => atCaret(() => exec("cut")),
    async paste() {
      page.focus();
      const data = await readClipboard();
      atCaret(() => insertTransfer(data));
    },
    setUnModified: ({ saveHtmlId }) => (page.savedRevision = Math.max(page.savedRevision, saveHtmlId)),
    htmlViewer({ documentBody }) {
      const version = sanitize(documentBody);
      if (page.isOutline) unfoldAll(version);
      showInstead(version);
      // A Markdown note comes as its source, in which each paragraph is one line.
      getShownRoot().classList.add("orv-version");
      getShownRoot().classList.toggle(OUTLINE_CLASS, page.isOutline);
      keepTextReadable();
    },
  };
}

function createAnswers(page: NotePage): Answers {
  return {
    getContentHtml: () => page.readUnsaved() ?? {},
    getContentText: () => ({ text: readLines(document.body) }),
    getSaveHtmlId: () => page.revision,
    getMarkdownSrc: () => readMarkdown(document.body),
    scrollToTitle: getHeadingOffset,
  };
}

async function start(): Promise<void> {
  removeShadowingNames(document);
  document.getElementById("note-loading")?.remove();
  const page = new NotePage();
  installLook();
  installView();
  if (page.isOutline) startOutline();
  document.body.contentEditable = "false";
  document.body.translate = false;
  listen(createHandlers(page), createAnswers(page));
  listenToPerson(page);
  (window as PageWindow).notePage = page;
  await page.showNote();
  post("getReadOnlyStatus");
  post("OrvDocumentInitialized", { isReadOnly: page.isReadOnly });
}

addEventListener("DOMContentLoaded", () => void start());

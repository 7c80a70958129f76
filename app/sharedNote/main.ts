// The script of a note's web page, which the server makes for collaborators and for readers of a public note.
import { getMarkdownFromHtml, refuseDrop, refuseStrayPaste } from "../../base/index.ts";
import { once } from "es-toolkit";
import type { EditorAuth, EditorCallbacks, EditorOptions } from "../../brindle/index.ts";
import { createTextBlockData, type DocData, FrontMatter } from "../../commons/index.ts";
import { collapseRangeEnd } from "../editorext/collapseRangeEnd.ts";
import { CdnUrlConfig } from "../editorext/CdnUrlConfig.ts";
import { drawPreview, getAvailablePreviewFiles } from "../editorext/files/previewAddresses.ts";
import { registerEncryptText } from "../editorext/encryptText/EncryptTextEmbed.ts";
import { PAPER } from "../tools/exports/paper.ts";
import { getServerUrl } from "../viewers/editor/getServerUrl.ts";
import { gotoAndHighlightBlock } from "../viewers/editor/gotoAndHighlightBlock.ts";
import { readMarkdown } from "../viewers/legacy/page/readLines.ts";
import { avatarOf, createGuestCallbacks, type Person } from "./createGuestCallbacks.ts";
import { showUnsentTexts } from "./showUnsentTexts.ts";

/** A public note comes as its content: a document, or the stored page of a lite or of an older Markdown note. */
type PublicStart = { filesPath: string } & (
  | { doc: DocData }
  | { litePage: string }
  | { title: string; sourcePage: string }
);

interface MemberStart {
  auth: EditorAuth;
  people: Person[];
  /** What to say when the token is no longer taken, and when words are left that it would have been needed for. */
  ended: string;
  unsent: string;
  /** For who may no longer write, and beside text that the note didn't take. */
  mayRead: string;
  setAside: string;
  close: string;
}

const VISITOR: EditorAuth = {
  appId: "public",
  docId: "note",
  userId: "visitor",
  displayName: "visitor",
  permission: "r",
  token: "",
};

const COMMON: EditorOptions = {
  lang: document.documentElement.lang.replace(/^en$/, "en-US"),
  themeMode: "auto",
  lineNumber: false,
  cdn: CdnUrlConfig,
  previewFiles: getAvailablePreviewFiles(),
};

const showFile: EditorCallbacks["onGetPreviewInfo"] = (editor, src, { fileName }) =>
  drawPreview(editor.buildResourceUrl(src), String(fileName), "embed");

/** The other note's page lies beside this one, and tells who may read it. */
const openLinkedNote: EditorCallbacks["onWikiLinkClicked"] = (_editor, { linkId }) => {
  // The click has selected the link, and who comes back would write over it.
  collapseRangeEnd(document);
  if (typeof linkId === "string" && linkId) window.open(encodeURIComponent(linkId), "_blank", "noopener");
};

function readContent(start: PublicStart): DocData {
  if ("doc" in start) return start.doc;
  const { markdown2Doc } = window.Brindle;
  if ("litePage" in start) {
    const markdown = getMarkdownFromHtml(start.litePage);
    // What stands above the title is for programs.
    return markdown2Doc(markdown.slice(new FrontMatter(markdown).text.length));
  }
  const { body } = new DOMParser().parseFromString(start.sourcePage, "text/html");
  const doc = markdown2Doc(readMarkdown(body));
  const title = { ...createTextBlockData(start.title), heading: 1 };
  return { ...doc, blocks: [title, ...doc.blocks] };
}

function showContent(host: HTMLElement, start: PublicStart): void {
  const options: EditorOptions = {
    ...COMMON,
    readonly: true,
    hideBlockIcon: true,
    titleInEditor: "doc" in start,
    markdownOnly: !("doc" in start),
    initLocalData: readContent(start),
    callbacks: {
      onGetPreviewInfo: showFile,
      // A share link's address says nothing of where other notes are.
      ...("doc" in start && { onWikiLinkClicked: openLinkedNote }),
      onBuildResourceUrl(_editor, name, fileName) {
        const address = `${location.origin}${start.filesPath}/${encodeURIComponent(name.replace(/^index_files\//, ""))}`;
        return fileName ? `${address}?${new URLSearchParams({ fileName })}` : address;
      },
    },
  };
  window.Brindle.createEditor(host, options, VISITOR);
}

function connect(host: HTMLElement, start: MemberStart): void {
  refuseStrayPaste();
  // The editor stores what a line shows, other words of a browser's translation included. Who only reads may have them.
  document.body.translate = start.auth.permission !== "w";
  const auth = { ...start.auth, avatarUrl: avatarOf(start.auth.userId) };
  // Each visitor has their own unsent text, and the application of the same browser leaves it to this page.
  const offlineOwner = `page-${auth.userId}`;
  const showUnsent = () => void showUnsentTexts(editor, offlineOwner, COMMON, start);
  const options: EditorOptions = {
    ...COMMON,
    titleInEditor: true,
    serverUrl: getServerUrl({ kbServer: location.origin }),
    offlineOwner,
    disableAutoCreateDoc: true,
    disableMarker: true,
    readonly: auth.permission !== "w",
    callbacks: {
      ...createGuestCallbacks(start.people),
      onGetPreviewInfo: showFile,
      onWikiLinkClicked: openLinkedNote,
      onLoad(loaded) {
        showUnsent();
        const block = loaded.getBlockById(calledTo);
        // The note's folded sections close first.
        if (block) loaded.later(() => gotoAndHighlightBlock(block));
        // The note may be loaded anew when its reader has long gone on.
        calledTo = "";
      },
      // Of the whole document, and so also when another tab has set text aside.
      onRevertVersion: showUnsent,
      onError(_editor, error) {
        if (typeof error === "object" && error.code === "WriteForbidden") header?.lastChild?.replaceWith(start.mayRead);
        else console.error(error);
      },
      // The page has one token. Where the service doesn't take it any more, all is over; else it still serves for reading.
      async onReauth() {
        const headers = { [window.Brindle.TOKEN_HEADER_KEY]: auth.token };
        const { status } = await fetch(`${editor.apiServer()}/auth`, { headers });
        if (status !== 403) return auth.token;
        end();
        throw new Error(start.ended);
      },
    },
  };
  const header = document.querySelector("header");
  const editor = window.Brindle.createEditor(host, options, auth);
  window.Brindle.onTextSetAside(showUnsent);
  const end = once(() => {
    const hasUnsent = editor.isDirty();
    if (hasUnsent) editor.setReadOnly(true);
    else {
      editor.destroy();
      host.replaceChildren();
    }
    const notice = { role: "alert", className: "bar", textContent: hasUnsent ? start.unsent : start.ended };
    // In place of the line that says what the user may do.
    header?.replaceWith(Object.assign(document.createElement("div"), notice));
  });
}

/** The block to which a message leads. */
let calledTo = new URLSearchParams(location.search).get("blockId") ?? "";
// Whoever copies the address must not pass on the token in it, which signs its holder in.
history.replaceState(null, "", location.pathname);

for (const type of ["dragover", "drop"] as const) addEventListener(type, refuseDrop);

/** Between the margins of the sheet, which Firefox makes a bit wider, and those of the note. */
const TABLE_ROOM_PX = PAPER.widthPx - 110;
const tables = () => [...document.querySelectorAll<HTMLElement>("#note table")];
// Nobody can scroll on paper to the last columns. Cells break their lines first, and only then get smaller.
addEventListener("beforeprint", () => {
  for (const { style } of tables()) style.maxWidth = `${TABLE_ROOM_PX}px`;
  const widthsPx = tables().map(({ offsetWidth }) => offsetWidth);
  for (const [i, { style }] of tables().entries()) {
    const widthPx = widthsPx[i] ?? 0;
    if (widthPx > TABLE_ROOM_PX)
      Object.assign(style, { maxWidth: `${widthPx}px`, zoom: String(TABLE_ROOM_PX / widthPx) });
  }
});
addEventListener("afterprint", () => {
  for (const { style } of tables()) style.maxWidth = style.zoom = "";
});

// Other sites may frame a public note, but not the page on which one signs in. A sandbox lets no link replace them.
if (window.top !== window) document.querySelector("header a")?.setAttribute("target", "_blank");

const host = document.getElementById("note");
if (host?.dataset.start) {
  registerEncryptText();
  const start = JSON.parse(host.dataset.start) as PublicStart | MemberStart;
  if ("auth" in start) connect(host, start);
  else showContent(host, start);
}

// The script of a note's web page, which the server makes for collaborators and for readers of a public note.
import { getMarkdownFromHtml } from "../../base/index.ts";
import { once } from "es-toolkit";
import type { EditorAuth, EditorOptions } from "../../brindle/index.ts";
import { createTextBlockData, type DocData } from "../../commons/index.ts";
import { CdnUrlConfig } from "../editorext/CdnUrlConfig.ts";
import { registerEncryptText } from "../editorext/encryptText/EncryptTextEmbed.ts";
import { getServerUrl } from "../viewers/editor/getServerUrl.ts";
import { extractNoteTitle } from "../store/notes/noteKinds.ts";
import { readMarkdown } from "../viewers/legacy/page/readLines.ts";

/** A public note comes as its content: a document, or the stored page of a lite or of an older Markdown note. */
type PublicStart = { filesPath: string } & (
  | { doc: DocData }
  | { litePage: string }
  | { title: string; sourcePage: string }
);

interface MemberStart {
  auth: EditorAuth;
  /** What to say when the token is no longer taken, and when words are left that it would have been needed for. */
  ended: string;
  unsent: string;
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
};

function readContent(start: PublicStart): DocData {
  if ("doc" in start) return start.doc;
  const { markdown2Doc } = window.Brindle;
  if ("litePage" in start) return markdown2Doc(getMarkdownFromHtml(start.litePage));
  const { body } = new DOMParser().parseFromString(start.sourcePage, "text/html");
  const doc = markdown2Doc(readMarkdown(body));
  const title = { ...createTextBlockData(extractNoteTitle(start)), heading: 1 };
  return { ...doc, blocks: [title, ...doc.blocks] };
}

function showContent(host: HTMLElement, start: PublicStart): void {
  const options: EditorOptions = {
    ...COMMON,
    readonly: true,
    hideBlockIcon: true,
    titleInEditor: "doc" in start,
    initLocalData: readContent(start),
    callbacks: {
      onBuildResourceUrl: (_editor, name) =>
        `${location.origin}${start.filesPath}/${encodeURIComponent(name.replace(/^index_files\//, ""))}`,
    },
  };
  window.Brindle.createEditor(host, options, VISITOR);
}

function connect(host: HTMLElement, { auth, ended, unsent }: MemberStart): void {
  const options: EditorOptions = {
    ...COMMON,
    titleInEditor: true,
    serverUrl: getServerUrl({ kbServer: location.origin }),
    disableAutoCreateDoc: true,
    disableMarker: true,
    readonly: auth.permission !== "w",
    callbacks: {
      // The page has one token. Being asked for another means that the service no longer takes it.
      onReauth() {
        end();
        return Promise.reject(new Error(ended));
      },
    },
  };
  const editor = window.Brindle.createEditor(host, options, auth);
  const end = once(() => {
    const hasUnsent = editor.isDirty();
    if (hasUnsent) editor.setReadOnly(true);
    else {
      editor.destroy();
      host.replaceChildren();
    }
    const notice = { role: "alert", className: "bar", textContent: hasUnsent ? unsent : ended };
    // In place of the line that says what the user may do.
    document.querySelector("header")?.replaceWith(Object.assign(document.createElement("div"), notice));
  });
}

// Whoever copies the address must not pass on the token in it, which signs its holder in.
history.replaceState(null, "", location.pathname);

const host = document.getElementById("note");
if (host?.dataset.start) {
  registerEncryptText();
  const start = JSON.parse(host.dataset.start) as PublicStart | MemberStart;
  if ("auth" in start) connect(host, start);
  else showContent(host, start);
}

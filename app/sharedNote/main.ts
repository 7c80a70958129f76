// The script of a note's web page, which the server makes for collaborators and for readers of a public note.
import type { EditorAuth, EditorOptions } from "../../brindle/index.ts";
import type { DocData } from "../../commons/index.ts";
import { CdnUrlConfig } from "../editorext/CdnUrlConfig.ts";
import { getServerUrl } from "../notes/editor/getServerUrl.ts";

/** A public note comes as its content, a member's as a token and the text to show when that is refused. */
type Start = { doc: DocData } | { auth: EditorAuth; ended: string };

const VISITOR: EditorAuth = {
  appId: "public",
  docId: "note",
  userId: "visitor",
  displayName: "visitor",
  permission: "r",
  token: "",
};

function open(host: HTMLElement, start: Start): void {
  const options: EditorOptions = {
    lang: document.documentElement.lang.replace(/^en$/, "en-US"),
    themeMode: "auto",
    titleInEditor: true,
    lineNumber: false,
    cdn: CdnUrlConfig,
  };
  if ("doc" in start) {
    window.Brindle.createEditor(host, { ...options, initLocalData: start.doc, readonly: true }, VISITOR);
    return;
  }

  const online: EditorOptions = {
    serverUrl: getServerUrl({ kbServer: location.origin }),
    disableAutoCreateDoc: true,
    disableMarker: true,
    readonly: start.auth.permission !== "w",
    callbacks: {
      // The page has one token. Being asked for another means that the service no longer takes it.
      onReauth() {
        editor.destroy();
        host.replaceChildren(Object.assign(document.createElement("p"), { role: "alert", textContent: start.ended }));
        return Promise.reject(new Error(start.ended));
      },
    },
  };
  const editor = window.Brindle.createEditor(host, { ...options, ...online }, start.auth);
}

const host = document.getElementById("note");
if (host?.dataset.start) open(host, JSON.parse(host.dataset.start) as Start);
// Whoever copies the address must not pass on the token in it, which signs its holder in.
history.replaceState(null, "", location.pathname);

import type { EditorCallbacks, EditorOptions } from "../../../brindle/index.ts";
import type { ImagesViewerControl } from "../../uikit/imageViewer/useImagesViewer.ts";
import { createCollabOptions } from "../editor/createCollabOptions.ts";
import type { LiteView } from "./LiteView.ts";
import { buildLiteResourceUrl, LOCAL_SERVER } from "./readLiteNote.ts";

/** Other programs don't know the pages' host; they reach the pictures through the page server's port. */
function withOutsideAddresses(copied: { html: string; text: string }) {
  const { isDesktopApp, localhostPort } = window.orvApp;
  if (!isDesktopApp || !localhostPort) return copied;
  const html = copied.html.replaceAll(`${location.host}/ks/note/view`, `localhost:${localhostPort}/ks/note/view`);
  return { html, text: copied.text };
}

/** Those of a collaborative note, less what needs a service or has no form in Markdown. */
export function createLiteOptions(view: LiteView, viewer: ImagesViewerControl): EditorOptions {
  const options = createCollabOptions(view, LOCAL_SERVER, viewer);
  const callbacks: EditorCallbacks = {
    ...options.callbacks,
    onReauth: () => Promise.reject(new Error("a lite note has no editing service")),
    onGetMentionItems: undefined,
    onGetBlockCommand: undefined,
    onCreateWikiLinkId: undefined,
    // Other programs write "note|shown text".
    onGetWikiLinkName: (_editor, { name, linkId }) => (linkId ? undefined : /\|(.+)$/.exec(String(name))?.[1]),
    onChange: () => void view.save(),
    onUploadResource: (_editor, file) => view.body.saveResource(file),
    onBuildResourceUrl: (_editor, path) => buildLiteResourceUrl(view.props.note, path),
    onCopyToClipboard: (_editor, copied) => withOutsideAddresses(copied),
  };
  Object.assign(options, { local: true, markdownOnly: true, disableMentions: true, hideComments: true, callbacks });
  // Read when an editor is made: a later one must go on where the one before has ended.
  return Object.defineProperty(options, "initLocalData", { enumerable: true, get: () => view.doc });
}

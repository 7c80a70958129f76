import { toastOnError } from "../../uikit/notices/toast.ts";
import type { NoteViewerHandle } from "../../viewkit/NoteViewerHandle.ts";
import type { CollabView } from "./CollabView.ts";
import { executeStyleCommand } from "../../viewkit/executeStyleCommand.ts";

function scrollToTitle(view: CollabView, id: string): void {
  const editor = view.loadedEditor;
  const heading = editor?.getBlockById(id);
  const scroller = heading?.closest(".note-scroller");
  if (!editor || !heading || !scroller) return;
  editor.revealBlock(heading);
  editor.settleHeights();
  const top = heading.getBoundingClientRect().top - editor.rootElement.getBoundingClientRect().top;
  scroller.scrollTo({ top: heading.previousElementSibling ? top : 0 });
}

export function createCollabHandle(view: CollabView): NoteViewerHandle {
  return {
    isReadOnly: () => view.editor?.isReadOnly() ?? true,
    setReadOnly: (readonly) => view.setReadOnly(readonly),
    focus: () => view.focus(),
    reload: () => void view.editor?.reload(),
    executeCommand(name, params) {
      const editor = view.loadedEditor;
      if (!editor) return;
      // A tool that was reached by keyboard has the focus, and commands act on the caret.
      if (!editor.rootElement.contains(document.activeElement)) view.focus();
      toastOnError(executeStyleCommand(editor, name, params));
    },
    setFocusMode(isFocusMode) {
      view.editor?.setFocusMode(isFocusMode);
      view.setViewState({ isFocusMode });
    },
    setTypewriterMode(isTypewriterMode) {
      view.editor?.setTypewriterMode(isTypewriterMode);
      view.setViewState({ isTypewriterMode });
    },
    scrollToTitle: (id) => scrollToTitle(view, id),
    toMarkdown: () => view.loadedEditor?.toMarkdown() ?? "",
    getAuth: () => view.editor?.auth,
    getFixedUserColor: (...args) => view.editor?.getFixedUserColor(...args) ?? "",
    getVersions: async () => view.editor?.getVersions() ?? [],
    getVersionOps: (version, from) => view.editor?.getVersionOps(version, from),
    revertVersion: async (version) => view.editor?.revertVersion(version),
    showVersionsDialog: () => void view.loadedEditor?.showVersions(null, { disableRevert: !view.mayEdit }),
    getComments: () => view.loadedEditor?.getComments() ?? [],
    setCommentsVisible: (visible) => view.loadedEditor?.setCommentsVisible(visible),
  };
}

import { useLayoutEffect, useRef, useState } from "react";
import type { EditorOptions } from "../../../brindle/index.ts";
import { CdnUrlConfig } from "../../editorext/CdnUrlConfig.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { DesktopEditor } from "../editor/DesktopEditor.tsx";
import { useEditorAuthor } from "../editor/useEditorAuthor.ts";
import { useCurrentNote } from "../../viewkit/NoteContext.ts";
import type { PureViewProps } from "./PureView.tsx";

/** The block editor without anything that helps with writing. @param source Where the document is; read once. */
export function PureEditor({ source, onLoad, onError }: PureViewProps & { source: EditorOptions }) {
  const { display } = useAppStore();
  const { kbGuid, docGuid } = useCurrentNote();
  const author = useEditorAuthor();
  const latest = useRef({ onLoad, onError });
  useLayoutEffect(() => void (latest.current = { onLoad, onError }));

  const [options] = useState<EditorOptions>(() => ({
    titleInEditor: true,
    lineNumber: false,
    readonly: true,
    hideBlockIcon: true,
    hideComments: true,
    // Nothing is written from here: neither a comment, nor the name of a file that was still on its way.
    commentsOptions: { disableForReadonly: true },
    disableMarker: true,
    disableVideo: true,
    // An attached file shows its name and size: nobody can scroll through its preview.
    previewFiles: [],
    // Most of the note is never scrolled to.
    disableLazyLoading: true,
    themeMode: display.theme,
    cdn: CdnUrlConfig,
    ...source,
    callbacks: {
      ...source.callbacks,
      onLoad(editor) {
        // On paper nobody can unfold a section. The editor folds those of the note right after this call.
        editor.later(() => {
          const folded = editor.rootContainer().querySelectorAll<HTMLElement>(".heading-collapsed");
          folded.forEach(editor.expandHeadingBlock);
        });
        latest.current.onLoad();
      },
      onError(editor, error) {
        if (!editor.loaded) latest.current.onError(error);
      },
    },
  }));
  return (
    <DesktopEditor
      {...author}
      appId={kbGuid}
      docId={docGuid}
      accessToken=""
      permission="w"
      options={options}
      containerClassName="hide-shift-enter-icon"
    />
  );
}

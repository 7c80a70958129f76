import { useLayoutEffect, useState } from "react";
import { useAppStore } from "../../store/useAppStore.ts";
import { useImagesViewer } from "../../uikit/imageViewer/useImagesViewer.ts";
import { useStoredBody } from "../body/useStoredBody.ts";
import { EditorPane } from "../editor/EditorPane.tsx";
import type { NoteViewProps } from "../../viewkit/NoteViewProps.ts";
import { createLiteOptions } from "./createLiteOptions.ts";
import { LiteView } from "./LiteView.ts";

/** The view of a lite note: the block editor on the note's Markdown, which is written back at each pause. */
export function LiteMarkdownEditor(props: NoteViewProps) {
  const store = useAppStore();
  const [view] = useState(() => new LiteView(store, props));
  const imagesViewer = useImagesViewer();
  const [options] = useState(() => createLiteOptions(view, imagesViewer));
  useLayoutEffect(() => view.body.watch(), [view]);
  const isLoaded = useStoredBody(props, () => view.load());
  return <EditorPane view={view} viewProps={props} options={isLoaded ? options : undefined} />;
}

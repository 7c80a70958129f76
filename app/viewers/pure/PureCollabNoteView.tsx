import type { EditorOptions } from "../../../brindle/index.ts";
import { getServerUrl } from "../editor/getServerUrl.ts";
import { useCurrentNote } from "../../viewkit/NoteContext.ts";
import { useNoteKbServices } from "../../viewkit/useNoteKbServices.ts";
import { PureEditor } from "./PureEditor.tsx";
import { PureView, type PureViewProps } from "./PureView.tsx";

/** A collaborative note as it is when it loads: what others write afterwards doesn't show. */
export function PureCollabNoteView(props: PureViewProps) {
  const { docGuid } = useCurrentNote();
  const { kb, docApi } = useNoteKbServices();
  const source: EditorOptions = {
    serverUrl: getServerUrl(kb),
    disableRealTime: true,
    disableAutoCreateDoc: true,
    acceptAllOfficeFiles: true,
    callbacks: { onReauth: async () => (await docApi.getEditorToken(docGuid)).editorToken },
  };
  return (
    <PureView {...props}>
      <PureEditor key={docGuid} {...props} source={source} />
    </PureView>
  );
}

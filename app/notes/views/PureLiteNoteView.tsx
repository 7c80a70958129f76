import { useEffect, useState } from "react";
import type { EditorOptions } from "../../../brindle/index.ts";
import { logFailure } from "../../store/logFailure.ts";
import { getServerUrl } from "../editor/getServerUrl.ts";
import { buildLiteResourceUrl, LOCAL_SERVER, readLiteNote } from "../lite/readLiteNote.ts";
import { useCurrentNote } from "../NoteContext.ts";
import { useNoteKbServices } from "../useNoteKbServices.ts";
import { PureEditor } from "./PureEditor.tsx";
import { PureView, type PureViewProps } from "./PureView.tsx";

/** A lite note for reading. Key it by the note's guid. It stays empty when the note can't be loaded. */
export function PureLiteNoteView(props: PureViewProps) {
  const { kbGuid, docGuid, title } = useCurrentNote();
  const { docApi } = useNoteKbServices();
  const [source, setSource] = useState<EditorOptions>();
  useEffect(() => {
    const reading = docApi.getHtml(docGuid).then((html) =>
      setSource({
        markdownOnly: true,
        serverUrl: getServerUrl({ kbServer: LOCAL_SERVER }),
        initLocalData: readLiteNote(html, title).doc,
        callbacks: { onBuildResourceUrl: (_editor, path) => buildLiteResourceUrl({ kbGuid, docGuid }, path) },
      }),
    );
    logFailure(reading, "lite note initData");
  }, [docApi, kbGuid, docGuid, title]);
  return (
    <PureView {...props}>
      {source && <PureEditor source={source} onLoad={props.onLoad} themeMode={props.themeMode} />}
    </PureView>
  );
}

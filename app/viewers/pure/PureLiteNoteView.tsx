import { useEffect, useEffectEvent, useState } from "react";
import type { EditorOptions } from "../../../brindle/index.ts";
import { getServerUrl } from "../editor/getServerUrl.ts";
import { buildLiteResourceUrl, LOCAL_SERVER, readLiteNote } from "../lite/readLiteNote.ts";
import { useCurrentNote } from "../../viewkit/NoteContext.ts";
import { useNoteKbServices } from "../../viewkit/useNoteKbServices.ts";
import { PureEditor } from "./PureEditor.tsx";
import { PureView, type PureViewProps } from "./PureView.tsx";

/** A lite note for reading. Key it by the note's guid. */
export function PureLiteNoteView(props: PureViewProps) {
  const { kbGuid, docGuid, title } = useCurrentNote();
  const { docApi } = useNoteKbServices();
  const [source, setSource] = useState<EditorOptions>();
  const fail = useEffectEvent(props.onError);
  useEffect(() => {
    const reading = docApi.getHtml(docGuid).then((html) =>
      setSource({
        markdownOnly: true,
        serverUrl: getServerUrl({ kbServer: LOCAL_SERVER }),
        initLocalData: readLiteNote(html, title).doc,
        callbacks: { onBuildResourceUrl: (_editor, path) => buildLiteResourceUrl({ kbGuid, docGuid }, path) },
      }),
    );
    reading.catch((error: unknown) => fail(error));
  }, [docApi, kbGuid, docGuid, title]);
  return <PureView {...props}>{source && <PureEditor {...props} source={source} />}</PureView>;
}

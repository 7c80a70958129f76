import { useEffect, useState } from "react";
import type { DocEntity } from "../../../sdk/index.ts";
import { NoteTocPanel } from "../../editorext/contents/NoteTocPanel.tsx";
import { StylePalette } from "../../editorext/palette/StylePalette.tsx";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import type { TabExtraData } from "../../store/tabs/tabList.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { getNoteKbServices } from "../../viewkit/noteKb.ts";
import { NoteGate } from "./NoteGate.tsx";
import { NoteView } from "./NoteView.tsx";

function SecondNote({ kbGuid, docGuid }: { kbGuid: string; docGuid: string }) {
  const store = useAppStore();
  const [note, setNote] = useState<DocEntity>();
  useEffect(() => {
    const read = async () => setNote(await getNoteKbServices(store, { kbGuid }).docApi.getDoc(docGuid, "default"));
    logFailure(read(), "Failed to read the second note");
  }, [store, kbGuid, docGuid]);

  if (!note) return null;
  return (
    <NoteGate note={note}>
      <NoteView note={note} noteExtraType="none" isExtra />
    </NoteGate>
  );
}

/** What stands beside a tab's note. */
export function ExtraPane({ extraData }: { extraData: TabExtraData }) {
  if (extraData.type === "noteExtra") {
    return <SecondNote key={extraData.docGuid} kbGuid={extraData.kbGuid} docGuid={extraData.docGuid} />;
  }
  return extraData.type === "style" ? <StylePalette fixed /> : <NoteTocPanel fixed />;
}

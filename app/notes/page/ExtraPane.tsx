import { isEqual } from "es-toolkit";
import { observer } from "mobx-react-lite";
import { useEffect, useEffectEvent, useState } from "react";
import type { DocEntity } from "../../../sdk/index.ts";
import { NoteTocPanel } from "../../editorext/contents/NoteTocPanel.tsx";
import { StylePalette } from "../../editorext/palette/StylePalette.tsx";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import { reloadNote, warnIfTrashed } from "../../store/tabs/reloadTabs.ts";
import type { TabExtraData } from "../../store/tabs/tabList.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { getNoteKbServices } from "../../viewkit/noteKb.ts";
import { NoteGate } from "./NoteGate.tsx";
import { NoteView } from "./NoteView.tsx";

const SecondNote = observer(function SecondNote({ kbGuid, docGuid }: { kbGuid: string; docGuid: string }) {
  const store = useAppStore();
  const { recordsRead } = store.tabs;
  const [note, setNote] = useState<DocEntity>();
  const read = useEffectEvent(async (isLatest: () => boolean) => {
    const first = () => getNoteKbServices(store, { kbGuid }).docApi.getDoc(docGuid, "default");
    const record = await (note ? reloadNote(store.requireUser(), note) : first());
    if (!record || !isLatest()) return;
    if (note) warnIfTrashed(note, record);
    if (!isEqual(record, note)) setNote(record);
  });
  useEffect(() => {
    let isLatest = true;
    logFailure(
      read(() => isLatest),
      "Failed to read the second note",
    );
    return () => {
      isLatest = false;
    };
  }, [recordsRead]);

  if (!note) return null;
  return (
    <NoteGate note={note}>
      <NoteView note={note} noteExtraType="none" isExtra />
    </NoteGate>
  );
});

/** What stands beside a tab's note. */
export function ExtraPane({ extraData }: { extraData: TabExtraData }) {
  if (extraData.type === "noteExtra") {
    return <SecondNote key={extraData.docGuid} kbGuid={extraData.kbGuid} docGuid={extraData.docGuid} />;
  }
  return extraData.type === "style" ? <StylePalette fixed /> : <NoteTocPanel fixed />;
}

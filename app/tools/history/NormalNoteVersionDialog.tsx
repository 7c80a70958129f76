import { styled } from "@mui/material/styles";
import { useEffect, useEffectEvent, useRef, useState } from "react";
import type { KbServices, VersionEntity } from "../../../sdk/index.ts";
import { NormalNoteIFrame } from "../../viewers/legacy/NormalNoteIFrame.tsx";
import { useCurrentNote } from "../../viewkit/NoteContext.ts";
import { canEditOwnNote } from "../../viewkit/noteKb.ts";
import { useNoteViewer } from "../../viewkit/NoteViewerHandle.ts";
import { useNoteKbServices } from "../../viewkit/useNoteKbServices.ts";
import type { OrvIFrameHandle } from "../../uikit/controls/OrvIFrame.tsx";
import { useText } from "../../texts/useText.ts";
import { getNoteType } from "../../store/notes/noteKinds.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { toast, toastOnError } from "../../uikit/notices/toast.ts";
import { diffHtml } from "./diffHtml.ts";
import { NoteVersionPanel } from "./NoteVersionPanel.tsx";
import { NoteVersionTree } from "./NoteVersionTree.tsx";
import { restoreVersion } from "./restoreVersion.ts";
import { needsEncryption, toVersionNodes, type VersionNode } from "./versionNodes.ts";

const Viewer = styled("div")({
  position: "relative",
  display: "flex",
  flex: 1,
  flexDirection: "column",
  overflowY: "auto",
  scrollbarWidth: "none",
  "& > p": { position: "absolute", inset: 0, display: "grid", placeItems: "center" },
  "& > .waiting": { maxHeight: 0, visibility: "hidden" },
});

/** The version, with its changes against the one before it where that can be read. */
async function readMarkedHtml({ historyApi }: KbServices, docGuid: string, node: VersionNode) {
  const read = async (version: VersionEntity | undefined, isCurrent = false) =>
    version && !version.encryption
      ? (await historyApi.getVersionData(docGuid, { ...version }, isCurrent)).html
      : undefined;
  const [html, older] = await Promise.all([read(node.record, node.isCurrent), read(node.older)]);
  return html === undefined || older === undefined ? html : diffHtml(older, html);
}

/** The history of a note that is not co-edited. It is open while it is mounted. */
export function NormalNoteVersionDialog({ onClose }: { onClose: () => void }) {
  const text = useText();
  const store = useAppStore();
  const note = useCurrentNote();
  const { docGuid } = note;
  const viewer = useNoteViewer();
  const services = useNoteKbServices();
  const kb = store.kbs?.getKb(note.kbGuid);
  const frame = useRef<OrvIFrameHandle>(null);
  const [nodes, setNodes] = useState<VersionNode[]>();
  const [selected, setSelected] = useState<VersionNode>();
  const [html, setHtml] = useState<string>();
  const [isFrameReady, setFrameReady] = useState(false);
  const [isBusy, setBusy] = useState(false);

  const readHistory = () =>
    services.historyApi.getHistory(docGuid, docGuid, "document").then(
      ({ versionInfos }) => {
        const read = toVersionNodes(versionInfos);
        setNodes(read);
        setSelected(read[0]);
      },
      (error: unknown) => {
        if (!nodes) onClose();
        throw error;
      },
    );
  const readFirst = useEffectEvent(readHistory);
  useEffect(() => toastOnError(readFirst()), []);

  useEffect(() => {
    let isWanted = true;
    if (selected) toastOnError(readMarkedHtml(services, docGuid, selected).then((read) => isWanted && setHtml(read)));
    return () => void (isWanted = false);
  }, [services, docGuid, selected]);
  useEffect(() => {
    if (isFrameReady && html !== undefined)
      void frame.current?.postMessage({ type: "htmlViewer", data: { documentBody: html } });
  }, [isFrameReady, html]);

  if (!nodes || !kb) return null;
  const isEncrypted = Boolean(selected?.record.encryption);
  const revertable = selected?.isCurrent === false && canEditOwnNote(store, note);
  const obstacle = revertable && needsEncryption(selected, note) ? text("noteVersion.isEncrypted") : undefined;
  const revert = async (version: VersionEntity) => {
    setBusy(true);
    try {
      await restoreVersion(services, docGuid, version);
      void toast.success(text("noteVersion.revertSuccess"));
      viewer?.reload();
      toastOnError(readHistory());
    } finally {
      setBusy(false);
    }
  };

  return (
    <NoteVersionPanel
      versionCount={nodes.length}
      list={<NoteVersionTree nodes={nodes} selected={selected} onSelect={setSelected} />}
      loading={isBusy}
      revertable={revertable}
      obstacle={obstacle}
      onRevertVersion={() => selected && toastOnError(revert(selected.record), "noteVersion.revertError")}
      onClose={onClose}
    >
      <Viewer className="normal-note-container">
        {isEncrypted && <p>{text("note.history.encryption")}</p>}
        <NormalNoteIFrame
          ref={frame}
          className={isEncrypted || html === undefined ? "waiting" : undefined}
          frameKey={`normal_note_version_${docGuid}`}
          kb={kb}
          note={note}
          noteType={getNoteType(note)}
          canEdit={false}
          onMessage={({ type }) => {
            if (type === "OrvDocumentInitialized") setFrameReady(true);
          }}
        />
      </Viewer>
    </NoteVersionPanel>
  );
}

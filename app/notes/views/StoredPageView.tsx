import { styled } from "@mui/material/styles";
import { useEffect, useImperativeHandle, useRef, useState } from "react";
import { toErrorMessage } from "../../../base/index.ts";
import { logFailure } from "../../store/logFailure.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { classNames } from "../../uikit/classNames.ts";
import { getNoteKbServices } from "../noteKb.ts";
import { placeholderHandle } from "../NoteViewerHandle.ts";
import type { NoteViewProps } from "../NoteViewProps.ts";
import { OrvIFrame, type OrvIFrameHandle } from "./OrvIFrame.tsx";

const Page = styled("div")(({ theme }) => ({
  position: "absolute",
  inset: 0,
  display: "flex",
  flexDirection: "column",
  padding: `0 ${theme.editor.rightPaneRight}px 16px 40px`,
  "&.beside-extra": { paddingRight: 16 },
  "& h1": { margin: "24px 8px 12px", fontSize: 26, overflowWrap: "anywhere" },
  // The page brings its own colours, which expect a white ground.
  "& iframe": { flex: 1, width: "100%", border: 0, borderRadius: 6, backgroundColor: "white", colorScheme: "light" },
}));

/** Shows, for reading, the stored page of a note that is not collaborative. The sync worker serves it. */
export function StoredPageView(props: NoteViewProps) {
  const { note, isExtra, noteViewerRef, onLoadingChanged, onLoadError } = props;
  const { kbGuid, docGuid, dataMd5 } = note;
  const store = useAppStore();
  const frame = useRef<OrvIFrameHandle>(null);
  const [{ docApi }] = useState(() => getNoteKbServices(store, note));
  /** The mark of the body that is known to be on this device. */
  const [storedMd5, setStoredMd5] = useState<string>();

  useImperativeHandle(
    noteViewerRef,
    () => ({ ...placeholderHandle, focus: () => frame.current?.focus(), reload: () => frame.current?.reload() }),
    [],
  );

  // A frame can't tell why its page failed, so the body is fetched first.
  useEffect(() => {
    let isCurrent = true;
    onLoadingChanged?.(true);
    void docApi
      .getHtml(docGuid)
      .then(
        () => isCurrent && setStoredMd5(dataMd5),
        (err: unknown) => isCurrent && onLoadError?.(err instanceof Error ? err : new Error(toErrorMessage(err))),
      )
      .finally(() => isCurrent && onLoadingChanged?.(false));
    return () => void (isCurrent = false);
  }, [docApi, docGuid, dataMd5, onLoadingChanged, onLoadError]);

  const isProtected = Boolean(note.protected);
  useEffect(() => {
    return isProtected ? () => logFailure(docApi.encryptDoc(docGuid), "Failed to lock the note again") : undefined;
  }, [docApi, docGuid, isProtected]);

  return (
    <Page className={classNames(props.className, props.noteExtraType !== "none" && "beside-extra")}>
      <h1>{note.title}</h1>
      {storedMd5 !== undefined && (
        <OrvIFrame
          key={storedMd5}
          ref={frame}
          src={`/ks/note/view/${kbGuid}/${docGuid}/index.html`}
          frameKey={`${isExtra ? "extra" : "stored"}_note_${docGuid}`}
          title={note.title}
          scrolling="auto"
        />
      )}
    </Page>
  );
}

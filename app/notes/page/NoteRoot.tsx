import { styled } from "@mui/material/styles";
import { computed } from "mobx";
import { observer } from "mobx-react-lite";
import { useCallback, useMemo, useRef, useState } from "react";
import { isLiteNote } from "../../../base/index.ts";
import { OrvSdkError } from "../../../sdk/index.ts";
import type { WordCounterHandle } from "../../editorext/wordCounter/WordCounter.tsx";
import { isCoEditNote } from "../../store/notes/noteKinds.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { useText } from "../../texts/useText.ts";
import { useCurrentNote } from "../../viewkit/NoteContext.ts";
import { NoteViewerContext, type NoteViewerHandle, placeholderHandle } from "../../viewkit/NoteViewerHandle.ts";
import { useRetries } from "../../viewkit/useRetries.ts";
import { MOBILE_HEADER_PX } from "../toolbar/MobileBar.tsx";
import { MobileNoteHeader } from "../toolbar/MobileNoteHeader.tsx";
import { NoteSidebar } from "../toolbar/NoteSidebar.tsx";
import { LoadErrorPanel } from "../../viewers/LoadErrorPanel.tsx";
import { LoadingBar } from "../../viewers/LoadingBar.tsx";
import { ExtraPane } from "./ExtraPane.tsx";
import { ExtraSplit } from "./ExtraSplit.tsx";
import { NoteView } from "./NoteView.tsx";

const Root = styled("div")(({ theme }) => ({
  position: "relative",
  flex: 1,
  height: theme.isMobile ? `calc(100% - ${MOBILE_HEADER_PX}px)` : "100%",
  minWidth: 0,
  minHeight: 0,
}));

interface NoteRootProps {
  /** Lets the outline through although the extra pane is disabled. */
  onlyExtraToc?: boolean;
  disabledExtra?: boolean;
  disabledSidebar?: boolean;
}

/** Lays out the view of the context's note with what stands beside it, and gives the tools the view's handle. */
export const NoteRoot = observer(function NoteRoot({ onlyExtraToc, disabledExtra, disabledSidebar }: NoteRootProps) {
  const { tabs } = useAppStore();
  const text = useText();
  const note = useCurrentNote();
  const { docGuid } = note;
  const [handle, setHandle] = useState<NoteViewerHandle | null>(null);
  const [isLoading, setLoading] = useState(false);
  const [error, setError] = useState<Error>();
  useRetries(error, () => setError(undefined));
  const wordCounter = useRef<WordCounterHandle>(null);
  const updateWordCounter = useCallback((text: string) => wordCounter.current?.updateText(text), []);

  // Computed, so that a change of another tab doesn't draw this one.
  const extraData = useMemo(() => computed(() => tabs.getTabExtraData({ docGuid })), [tabs, docGuid]).get();
  const showsExtra = !disabledExtra || (onlyExtraToc && extraData.type === "toc");
  const extraType = showsExtra ? extraData.type : "none";
  const isLegacy = !isCoEditNote(note.type) && !isLiteNote(note.type);
  // A co-edited note comes with the sync, whatever the settings say.
  const isUndownloaded = !isCoEditNote(note.type) && OrvSdkError.isNetworkError(error);
  const showsSidebar = !disabledSidebar && note.type !== "collaboration/template" && !window.orvApp.isMobile;

  return (
    <NoteViewerContext value={handle ?? placeholderHandle}>
      {window.orvApp.isMobile && <MobileNoteHeader />}
      <Root className="orvella-note-root">
        {isLoading && !error && <LoadingBar />}
        {error ? (
          <LoadErrorPanel error={error} advice={isUndownloaded ? text("error.notDownloaded") : undefined} />
        ) : (
          <ExtraSplit type={extraType}>
            <NoteView
              note={note}
              noteExtraType={extraType}
              updateWordCounter={updateWordCounter}
              onLoadingChanged={setLoading}
              onLoadError={setError}
              noteViewerRef={setHandle}
            />
            {extraType !== "none" && <ExtraPane extraData={extraData} />}
          </ExtraSplit>
        )}
        {showsSidebar && <NoteSidebar dockedType={extraType} wordCounterRef={wordCounter} hideFocusButton={isLegacy} />}
      </Root>
    </NoteViewerContext>
  );
});

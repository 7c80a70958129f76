import FormControlLabel from "@mui/material/FormControlLabel";
import Popover from "@mui/material/Popover";
import { styled } from "@mui/material/styles";
import { Focus, Keyboard } from "lucide-react";
import { observer } from "mobx-react-lite";
import { type Ref, useState } from "react";
import { WordCounter, type WordCounterHandle } from "../../editorext/wordCounter/WordCounter.tsx";
import { curLangToI18n } from "../../texts/language.ts";
import { useText } from "../../texts/useText.ts";
import { buildUrlWithoutToken } from "../../store/serverPageUrls.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { StyledSwitch } from "../../uikit/inputs/StyledSwitch.tsx";
import { useCurrentNote } from "../../viewkit/NoteContext.ts";
import { useNoteViewer } from "../../viewkit/NoteViewerHandle.ts";
import { ToolbarButton } from "./ToolbarButton.tsx";

const Line = styled(FormControlLabel)({
  display: "flex",
  justifyContent: "space-between",
  boxSizing: "border-box",
  width: 230,
  margin: 0,
  padding: "10px 16px",
  // A press would take the selection from the note, whose line the typewriter mode brings to the middle.
  userSelect: "none",
  "& .MuiFormControlLabel-label": { fontSize: 14 },
});

const FocusButton = observer(function FocusButton() {
  const text = useText();
  const viewer = useNoteViewer();
  const state = useAppStore().noteViews.getNoteViewState(useCurrentNote().docGuid);
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const close = () => setAnchor(null);

  return (
    <>
      <ToolbarButton
        tipId="rightSubToolbar.FocusMode"
        active={anchor !== null}
        disabled={state?.operationMode !== "readOrWrite"}
        onClick={({ currentTarget }) => setAnchor(currentTarget)}
      >
        <Focus />
      </ToolbarButton>
      {anchor && (
        <Popover
          open
          anchorEl={anchor}
          anchorOrigin={{ vertical: "bottom", horizontal: -8 }}
          transformOrigin={{ vertical: "bottom", horizontal: "right" }}
          onClose={close}
        >
          <Line
            labelPlacement="start"
            label={text("rightSubToolbar.FocusMode")}
            control={<StyledSwitch size="small" />}
            checked={state?.isFocusMode ?? false}
            onChange={(_event, on) => viewer?.setFocusMode(on)}
          />
          <Line
            labelPlacement="start"
            label={text("rightSubToolbar.TypewriterMode")}
            control={<StyledSwitch size="small" />}
            checked={state?.isTypewriterMode ?? false}
            onChange={(_event, on) => viewer?.setTypewriterMode(on)}
          />
        </Popover>
      )}
    </>
  );
});

interface NoteSubToolbarProps {
  wordCounterRef: Ref<WordCounterHandle>;
  hideFocusButton?: boolean;
}

/** The tools at the bottom of a note's right edge. */
export function NoteSubToolbar({ wordCounterRef, hideFocusButton }: NoteSubToolbarProps) {
  const showShortcuts = () =>
    window.open(
      import.meta.env.VITE_SHORTCUTS_URL ?? buildUrlWithoutToken("shortcuts", { l: curLangToI18n() }),
      "_blank",
      "noopener",
    );
  return (
    <div>
      <WordCounter ref={wordCounterRef} />
      {!hideFocusButton && <FocusButton />}
      <ToolbarButton tipId="tooltip.shortcut" onClick={showShortcuts}>
        <Keyboard />
      </ToolbarButton>
    </div>
  );
}

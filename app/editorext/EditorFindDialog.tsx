import Button from "@mui/material/Button";
import IconButton from "@mui/material/IconButton";
import InputBase from "@mui/material/InputBase";
import { styled } from "@mui/material/styles";
import { ChevronRight, X } from "lucide-react";
import { type KeyboardEvent, useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { useText } from "../texts/useText.ts";
import { isComposingKey } from "../uikit/controls/isComposingKey.ts";
import { useHotkey } from "../uikit/window/useHotkey.ts";

const Bar = styled("div")(({ theme }) => ({
  position: "absolute",
  top: 24,
  right: 24,
  zIndex: theme.zIndex.appBar,
  display: "grid",
  gridTemplateColumns: "auto auto minmax(0, 1fr) auto",
  gridAutoRows: 40,
  alignItems: "center",
  columnGap: 8,
  boxSizing: "border-box",
  width: 400,
  maxWidth: "calc(100% - 48px)",
  padding: "0 6px",
  borderRadius: 8,
  boxShadow: theme.shadows[4],
  fontSize: 13,
  color: theme.color.baseText,
  backgroundColor: theme.palette.background.paper,
  "&[hidden]": { display: "none" },
  "& [aria-expanded=true] svg": { rotate: "90deg" },
  "& > .label": { gridColumn: 2 },
  "& > .close": { gridArea: "1 / 4" },
  "& > .buttons": { gridColumn: "1 / -1", display: "flex", justifyContent: "flex-end", gap: 4 },
  "& .Mui-disabled": { pointerEvents: "auto", cursor: "not-allowed" },
  "& input": { fontSize: 13, textOverflow: "ellipsis" },
}));

interface EditorFindDialogProps {
  /** Whether the view is on show. The bar closes when another tab is, but keeps its texts. */
  active: boolean;
  onFindInput: (text: string) => void;
  onFind: (text: string) => void;
  onReplace: (text: string, replacement: string) => void;
  onReplaceAll: (text: string, replacement: string) => void;
  onClose: () => void;
  disabledReplace?: boolean;
}

function onEnter(action: () => void) {
  return (event: KeyboardEvent) => {
    if (event.key !== "Enter" || isComposingKey(event)) return;
    event.preventDefault();
    action();
  };
}

/** The find and replace bar of a view that searches by itself. It opens on their shortcuts while that view shows. */
export function EditorFindDialog(props: EditorFindDialogProps) {
  const { active, onFindInput, onFind, onReplace, onReplaceAll, onClose, disabledReplace = false } = props;
  const text = useText();
  const [shown, setShown] = useState(false);
  const [expanded, setExpanded] = useState(false);
  const [keyword, setKeyword] = useState("");
  const [replacement, setReplacement] = useState("");
  const findField = useRef<HTMLInputElement>(null);

  const open = (event: Event, withReplacement: boolean) => {
    event.preventDefault();
    flushSync(() => {
      setShown(true);
      setExpanded(withReplacement);
    });
    findField.current?.focus();
    findField.current?.select();
  };
  useHotkey("mod+f", (event) => open(event, expanded), { enabled: active });
  useHotkey("mod+h", (event) => open(event, true), { enabled: active && !disabledReplace });

  const close = () => {
    setShown(false);
    onClose();
  };

  // Who comes back to this tab goes on in the note, so Enter would go there while the bar still asked for it.
  if (shown && !active) setShown(false);
  const leave = useEffectEvent(onClose);
  useLayoutEffect(() => {
    if (!active) leave();
  }, [active]);

  const find = () => onFind(keyword);
  const replace = () => onReplace(keyword, replacement);
  const findLabel = text("editorFindDialog.find");
  const replaceLabel = text("editorFindDialog.replace");

  return (
    <Bar
      role="search"
      hidden={!shown}
      onKeyDown={(event) => {
        if (event.key !== "Escape" || isComposingKey(event)) return;
        // Or it would show the note alone, too.
        event.preventDefault();
        close();
      }}
    >
      <IconButton
        size="small"
        aria-label={replaceLabel}
        aria-expanded={expanded}
        onClick={() => setExpanded(!expanded)}
      >
        <ChevronRight size={16} />
      </IconButton>
      <span className="label">{findLabel}</span>
      <InputBase
        inputRef={findField}
        inputProps={{ "aria-label": findLabel }}
        placeholder={text("editorFindDialog.findInputPlaceholder")}
        value={keyword}
        onKeyDown={onEnter(find)}
        onChange={({ target }) => {
          setKeyword(target.value);
          onFindInput(target.value);
        }}
      />
      {expanded && (
        <>
          <span className="label">{replaceLabel}</span>
          <InputBase
            inputProps={{ "aria-label": replaceLabel }}
            placeholder={text("editorFindDialog.replaceInputPlaceholder")}
            value={replacement}
            onKeyDown={disabledReplace ? undefined : onEnter(replace)}
            onChange={({ target }) => setReplacement(target.value)}
          />
          <div className="buttons">
            <Button size="small" onClick={find}>
              {findLabel}
            </Button>
            <Button size="small" disabled={disabledReplace} onClick={replace}>
              {replaceLabel}
            </Button>
            <Button size="small" disabled={disabledReplace} onClick={() => onReplaceAll(keyword, replacement)}>
              {text("editorFindDialog.replaceAll")}
            </Button>
          </div>
        </>
      )}
      {/* Behind the fields, so that Tab leads from one to the other. */}
      <IconButton className="close" size="small" aria-label={text("dialog.close")} onClick={close}>
        <X size={16} />
      </IconButton>
    </Bar>
  );
}

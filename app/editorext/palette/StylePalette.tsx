import { styled } from "@mui/material/styles";
import { Baseline } from "lucide-react";
import { observer } from "mobx-react-lite";
import { flushSync } from "react-dom";
import { useCurrentNote } from "../../viewkit/NoteContext.ts";
import { useNoteViewer } from "../../viewkit/NoteViewerHandle.ts";
import { useText } from "../../texts/useText.ts";
import type { NoteCommandStatus } from "../../store/slices/NoteViewsSlice.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { PanelButton } from "../toolbarKit/PanelButton.tsx";
import { toggleModal } from "../toolbarKit/toolbarBuses.ts";
import { ToolbarModalSubTitle, ToolbarModalTitle } from "../toolbarKit/ToolbarModalTitle.tsx";
import { type PanelProps, ToolbarPanel } from "../toolbarKit/ToolbarPanel.tsx";
import { ToolbarTooltip, useTipText } from "../toolbarKit/ToolbarTooltip.tsx";
import { FontBackgroundColorArr, FontColorArr } from "./paletteColors.ts";
import {
  BLOCK_ITEMS,
  FORMAT_ITEMS,
  HEADING_ITEMS,
  INSERT_ITEMS,
  missingItems,
  type PaletteItem,
} from "./paletteItems.ts";

const Sections = styled("div")({ display: "grid", gap: 8 });

const Group = styled("div")(({ theme }) => ({
  display: "grid",
  gap: 2,
  padding: 3,
  borderRadius: 8,
  backgroundColor: theme.backgroundColor.toolbarModalButtonContainer,
  "&:empty": { display: "none" },
  "& .swatch": { width: 16, height: 16, borderRadius: "50%" },
}));

const columns = (count: number) => ({ gridTemplateColumns: `repeat(${count}, 1fr)` });

function ItemButton({ item, status, onClose }: { item: PaletteItem; status: NoteCommandStatus; onClose?: () => void }) {
  const viewer = useNoteViewer();
  const active = item.activeValue === undefined ? undefined : status[item.key] === item.activeValue;
  const run = () => {
    // A phone's palette covers what opens to be filled in, and would take the focus from it as it closes.
    if (item.opensField && window.orvApp.isMobile) flushSync(() => onClose?.());
    viewer?.executeCommand((active && item.offCommand) || item.command);
    if (item.closesPalette) onClose?.();
  };
  return (
    <ToolbarTooltip {...item.tip}>
      <PanelButton
        aria-label={useTipText(item.tip)}
        active={active}
        disabled={status[item.key] === "disabled"}
        onClick={run}
      >
        <item.Icon />
      </PanelButton>
    </ToolbarTooltip>
  );
}

function TextColors({ current }: { current: string | undefined }) {
  const text = useText();
  const viewer = useNoteViewer();
  return (
    <Group style={columns(FontColorArr.length)}>
      {FontColorArr.map(({ key, value }, index) => (
        <PanelButton
          key={key}
          aria-label={`${text("styleModal.textColor")} ${index + 1}`}
          active={current === key}
          disabled={current === "disabled"}
          onClick={() => viewer?.executeCommand(current === key ? "clearColor" : "textColor", { colorName: key })}
        >
          <Baseline color={value} />
        </PanelButton>
      ))}
    </Group>
  );
}

function BackgroundColors({ current }: { current: string | undefined }) {
  const text = useText();
  const viewer = useNoteViewer();
  const { light, dark } = FontBackgroundColorArr;
  return (
    <Group style={columns(light.length)}>
      {[...light, ...dark].map(({ key, value }, index) => (
        <PanelButton
          key={key}
          aria-label={`${text("styleModal.textBackgroundColor")} ${index + 1}`}
          active={current === key}
          disabled={current === "disabled"}
          onClick={() =>
            viewer?.executeCommand(current === key && index < light.length ? "clearBackground" : "backgroundColor", {
              colorName: key,
            })
          }
        >
          <span className="swatch" style={{ backgroundColor: value }} />
        </PanelButton>
      ))}
    </Group>
  );
}

/** The formats of the selection, and what can be inserted at it. It drives whichever view shows the note. */
export const StylePalette = observer(function StylePalette({ fixed = false, anchorEl, onClose }: PanelProps) {
  const text = useText();
  const { noteViews, tabs } = useAppStore();
  const note = useCurrentNote();
  const viewer = useNoteViewer();
  const status = noteViews.getCommandStatus(note.docGuid) ?? {};
  const missing = missingItems(note.type);

  const togglePin = () => {
    tabs.updateOpenTabExtra(note.docGuid, fixed ? undefined : { type: "style" });
    if (fixed) toggleModal(note, "style");
    onClose?.();
  };
  const group = (items: PaletteItem[], columnCount: number) => (
    <Group style={columns(columnCount)}>
      {items
        .filter(({ key }) => !missing.includes(key))
        .map((item) => (
          <ItemButton key={item.command} item={item} status={status} onClose={onClose} />
        ))}
    </Group>
  );

  return (
    <ToolbarPanel fixed={fixed} anchorEl={anchorEl} label={text("styleModal.style")} onClose={onClose}>
      <ToolbarModalTitle id="styleModal.title" pinned={fixed} onPin={togglePin} />
      <Sections>
        <ToolbarModalSubTitle id="styleModal.style" />
        {group(HEADING_ITEMS, 5)}
        {group(FORMAT_ITEMS, 5)}
        {group(BLOCK_ITEMS, 3)}
        {!missing.includes("textColor") && <TextColors current={status.textColor} />}
        {!missing.includes("backgroundColor") && <BackgroundColors current={status.backgroundColor} />}
        <Group>
          <PanelButton onClick={() => viewer?.executeCommand("clearFormat")}>
            {text("styleModal.clearAllFormat")}
          </PanelButton>
        </Group>
        <ToolbarModalSubTitle id="styleModal.insert" />
        {group(INSERT_ITEMS, 4)}
      </Sections>
    </ToolbarPanel>
  );
});

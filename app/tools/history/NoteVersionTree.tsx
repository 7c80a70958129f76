import MenuItem from "@mui/material/MenuItem";
import MenuList from "@mui/material/MenuList";
import { styled } from "@mui/material/styles";
import { ChevronDown, ChevronRight } from "lucide-react";
import { type KeyboardEvent, type MouseEvent, type ReactElement, useState } from "react";
import { useCurrentNote } from "../../viewkit/NoteContext.ts";
import { useNoteViewer } from "../../viewkit/NoteViewerHandle.ts";
import { fromNowString } from "../../store/fromNowString.ts";
import { useText } from "../../texts/useText.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import type { VersionNode } from "./versionNodes.ts";

const Entry = styled(MenuItem)({
  display: "block",
  height: "auto",
  padding: "0 12px 8px 32px",
  borderRadius: 8,
  fontSize: 14,
  "&[aria-level='2']": { paddingLeft: 52 },
  "& > div": { display: "flex", alignItems: "center", gap: 8, minHeight: 24 },
  "& > div:first-of-type": { height: 40 },
  "& > .expand-icon": { position: "absolute", top: 0, left: 0, display: "flex", padding: "12px 8px" },
  "& small": { padding: "0 4px", borderRadius: 3, backgroundColor: "#6B7280", color: "#FFF", fontSize: 12 },
  "& i": { width: 10, height: 10, borderRadius: "50%", backgroundColor: "#8F959E" },
});

interface NoteVersionTreeProps {
  /** Newest first. */
  nodes: readonly VersionNode[];
  selected: VersionNode | undefined;
  onSelect: (node: VersionNode) => void;
}

/** The versions of a note. A group unfolds by its arrow, or by the arrow keys. */
export function NoteVersionTree({ nodes, selected, onSelect }: NoteVersionTreeProps) {
  const text = useText();
  const note = useCurrentNote();
  const viewer = useNoteViewer();
  const { account } = useAppStore().requireUser();
  const [expandedIds, setExpandedIds] = useState<readonly string[]>([]);
  const defaultAuthor = { userId: account.userId, displayName: account.displayName };
  const dateOf = (version: number) =>
    fromNowString(text, version > 0 ? version : note.dataModified, { format: "yyyy-mm-dd h:MM", accurate: true });

  const renderNode = (node: VersionNode, level: number): ReactElement[] => {
    const { version, authors = [defaultAuthor] } = node.record;
    const isGroup = node.children.length > 0;
    const isExpanded = expandedIds.includes(node.id);
    const toggle = (event: MouseEvent | KeyboardEvent) => {
      event.stopPropagation();
      setExpandedIds(isExpanded ? expandedIds.filter((id) => id !== node.id) : [...expandedIds, node.id]);
    };
    const entry = (
      <Entry
        key={node.id}
        role="treeitem"
        aria-level={level}
        aria-expanded={isGroup ? isExpanded : undefined}
        aria-selected={node === selected}
        selected={node === selected}
        onClick={() => onSelect(node)}
        onKeyDown={(event) => isGroup && event.key === (isExpanded ? "ArrowLeft" : "ArrowRight") && toggle(event)}
      >
        {isGroup && (
          <span aria-hidden className="expand-icon" onClick={toggle}>
            {isExpanded ? <ChevronDown size={16} /> : <ChevronRight size={16} />}
          </span>
        )}
        <div>
          {dateOf(version)}
          {node === nodes[0] && <small>{text("noteVersion.lastVersion")}</small>}
        </div>
        {authors.map(({ userId, displayName }) => (
          <div key={userId}>
            <i style={{ backgroundColor: viewer?.getFixedUserColor(userId, "flag") }} />
            {displayName}
          </div>
        ))}
      </Entry>
    );
    return isExpanded ? [entry, ...node.children.flatMap((child) => renderNode(child, level + 1))] : [entry];
  };

  return (
    <MenuList disablePadding role="tree" aria-label={text("noteVersion.title")}>
      {nodes.flatMap((node) => renderNode(node, 1))}
    </MenuList>
  );
}

import ButtonBase from "@mui/material/ButtonBase";
import { styled } from "@mui/material/styles";
import { useText } from "../../texts/useText.ts";
import type { BlockRef } from "../../store/references/BlockRefIndex.ts";
import { NoteLinksIcon } from "../../uikit/icons/appIcons.tsx";

const List = styled("div")(({ theme }) => ({
  "& h3": { margin: "0 0 8px", fontSize: 14, fontWeight: 400, color: theme.color.toolbarModalSubTitle },
  "& button": {
    display: "block",
    width: "calc(100% + 24px)",
    margin: "0 -12px",
    padding: "8px 12px",
    borderRadius: 8,
    font: "inherit",
    fontSize: 14,
    lineHeight: 1.6,
    textAlign: "left",
    overflowWrap: "anywhere",
    "&:hover, &.Mui-focusVisible": { backgroundColor: theme.palette.action.hover },
  },
  "& strong": { display: "block" },
  "& .link": { color: theme.color.primaryActive },
  "& .link.chip": { padding: "1px 6px", borderRadius: 6, backgroundColor: "#448AFF1F" },
  "& .link svg": { marginRight: 2, fontSize: 16, verticalAlign: -3 },
}));

function BlockText({ text, isKeyword }: { text: string; isKeyword: boolean }) {
  return text.split(/\[\[(.*?)\]\]/).map((part, place) => {
    if (place % 2 === 0) return part;
    return (
      <span key={place} className={isKeyword ? "link" : "link chip"}>
        {!isKeyword && <NoteLinksIcon />}
        {isKeyword ? `[[${part}]]` : part}
      </span>
    );
  });
}

interface BacklinkListProps {
  entries: BlockRef[];
  name: string;
  isKeyword: boolean;
  onOpen: (entry: BlockRef) => void;
}

/** The blocks that refer to a note or keyword. */
export function BacklinkList({ entries, name, isKeyword, onOpen }: BacklinkListProps) {
  const text = useText();
  return (
    <List>
      <h3>{text(isKeyword ? "noteLinks.keywordRefed" : "noteLinks.noteRefed", { count: entries.length, name })}</h3>
      {entries.map((entry) => (
        <ButtonBase key={entry.blockId} onClick={() => onOpen(entry)}>
          <strong>{entry.title || text("editor.readonlyTitlePlaceholder")}</strong>
          ...
          <BlockText text={entry.blockText} isKeyword={isKeyword} />
        </ButtonBase>
      ))}
    </List>
  );
}

import MenuItem from "@mui/material/MenuItem";
import MenuList from "@mui/material/MenuList";
import { styled } from "@mui/material/styles";
import type { VersionEntity } from "../../../sdk/index.ts";
import { useCurrentNote } from "../../notes/NoteContext.ts";
import { useNoteViewer } from "../../notes/NoteViewerHandle.ts";
import { fromNowString } from "../../store/fromNowString.ts";
import { useText } from "../../store/i18n/useText.ts";
import { useAppStore } from "../../store/useAppStore.ts";

const Entry = styled(MenuItem)({
  display: "block",
  height: "auto",
  padding: "0 12px 8px",
  borderRadius: 8,
  fontSize: 14,
  "& > div": { display: "flex", alignItems: "center", gap: 8, minHeight: 24 },
  "& > div:first-of-type": { height: 40 },
  "& small": { padding: "0 4px", borderRadius: 3, backgroundColor: "#6B7280", color: "#FFF", fontSize: 12 },
  "& i": { width: 10, height: 10, borderRadius: "50%", backgroundColor: "#8F959E" },
});

interface NoteVersionTreeProps {
  /** Newest first. */
  versions: readonly VersionEntity[];
  selectedIndex: number;
  onSelect: (index: number) => void;
}

export function NoteVersionTree({ versions, selectedIndex, onSelect }: NoteVersionTreeProps) {
  const text = useText();
  const note = useCurrentNote();
  const viewer = useNoteViewer();
  const { account } = useAppStore().requireUser();
  const defaultAuthor = { userId: account.userId, displayName: account.displayName };
  const dateOf = (version: number) =>
    fromNowString(text, version > 0 ? version : note.dataModified, { format: "yyyy-mm-dd h:MM", accurate: true });

  return (
    <MenuList disablePadding>
      {versions.map(({ version, authors = [defaultAuthor] }, index) => (
        <Entry key={version} selected={index === selectedIndex} onClick={() => onSelect(index)}>
          <div>
            {dateOf(version)}
            {index === 0 && <small>{text("noteVersion.lastVersion")}</small>}
          </div>
          {authors.map(({ userId, displayName }) => (
            <div key={userId}>
              <i style={{ backgroundColor: viewer?.getFixedUserColor(userId, "flag") }} />
              {displayName}
            </div>
          ))}
        </Entry>
      ))}
    </MenuList>
  );
}

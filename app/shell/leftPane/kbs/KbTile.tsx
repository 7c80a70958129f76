import ButtonBase from "@mui/material/ButtonBase";
import { styled } from "@mui/material/styles";
import { Settings, Star } from "lucide-react";
import { observer } from "mobx-react-lite";
import type { KbEntity } from "../../../../sdk/index.ts";
import { isGroupMember } from "../../../account/teams/Authority.ts";
import { useText } from "../../../texts/useText.ts";
import { logFailure } from "../../../uikit/notices/logFailure.ts";
import { useAppStore } from "../../../store/useAppStore.ts";
import { classNames } from "../../../uikit/classNames.ts";

const Tile = styled("div")(({ theme }) => ({
  display: "flex",
  height: 34,
  border: `1px solid ${theme.palette.mode === "dark" ? theme.borderColor.orvInput : theme.borderColor.kbListItem}`,
  borderRadius: 8,
  color: theme.color.kbListItem,
  transition: "box-shadow 0.15s",
  "&:hover": { boxShadow: "0 2px 10px rgba(0, 0, 0, 0.15)" },
  "&.current": { backgroundColor: theme.backgroundColor.kbListItem },
  "& button": { borderRadius: 7, font: "inherit" },
  "& .Mui-focusVisible": { outline: `2px solid ${theme.borderColor.active}` },
  "& .name": {
    display: "block",
    flex: 1,
    paddingRight: 8,
    overflow: "hidden",
    textAlign: "left",
    textOverflow: "ellipsis",
    whiteSpace: "nowrap",
  },
  "& .star, & .settings": { flex: "none", width: 32, color: theme.color.kbListIconButton },
  "& .star.on svg": { color: "#FFB806", fill: "currentColor" },
  "&:not(:hover) .star:not(.on, .Mui-focusVisible) svg": {
    width: 6,
    height: 6,
    borderRadius: 3,
    color: "#B2BCCD",
    background: "#B2BCCD",
  },
}));

interface KbTileProps {
  kb: KbEntity;
  onSelect: (kb: KbEntity) => void;
  onManage: () => void;
}

/** A knowledge base to choose, with the star that makes it a favorite and, for its members, its settings, where they may also leave it. */
export const KbTile = observer(function KbTile({ kb, onSelect, onManage }: KbTileProps) {
  const store = useAppStore();
  const { favoriteList } = store;
  const text = useText();
  const name = kb.personal ? text("common.personalNotes") : (kb.name ?? "");
  const current = kb.kbGuid === store.kb?.kb.kbGuid;
  const favorite = favoriteList.favorites.find(({ isKb, kbGuid }) => isKb && kbGuid === kb.kbGuid);

  const toggleFavorite = () => {
    const change = favorite
      ? favoriteList.removeFavorite(favorite)
      : favoriteList.addFavorite(kb.kbGuid, kb.kbGuid, "kb");
    logFailure(change, "Failed to change a favorite");
  };

  return (
    <Tile className={classNames(current && "current")}>
      <ButtonBase
        disableRipple
        className={classNames("star", favorite && "on")}
        aria-label={text(favorite ? "groups.removeFavorite" : "groups.addFavorite", { name })}
        onClick={toggleFavorite}
      >
        <Star size={15} />
      </ButtonBase>
      <ButtonBase disableRipple className="name" title={name} aria-current={current} onClick={() => onSelect(kb)}>
        {name}
      </ButtonBase>
      {!kb.personal && isGroupMember(kb) && (
        <ButtonBase disableRipple className="settings" aria-label={text("groups.manage", { name })} onClick={onManage}>
          <Settings size={15} />
        </ButtonBase>
      )}
    </Tile>
  );
});

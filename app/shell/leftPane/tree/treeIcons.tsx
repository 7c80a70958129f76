import { Folder, MessageSquareText, NotebookText, Star, Tag, Trash2 } from "lucide-react";
import { FavoriteSelectedIcon, TagSelectedIcon, TrashSelectedIcon } from "../../../uikit/icons/appIcons.tsx";

const outline = { size: 17, strokeWidth: 1.6 };

/** The icons of the left pane's top items, each also in the form it has while its tree holds the selection. */
const rootIcons = {
  favorites: [<Star key="plain" {...outline} />, <FavoriteSelectedIcon key="selected" />],
  messages: [
    <MessageSquareText key="plain" {...outline} />,
    <MessageSquareText key="selected" size={17} color="#3DE6B0" />,
  ],
  notes: [<NotebookText key="plain" {...outline} />, <NotebookText key="selected" size={17} color="#6BA2FF" />],
  tags: [<Tag key="plain" {...outline} />, <TagSelectedIcon key="selected" />],
  trash: [<Trash2 key="plain" {...outline} color="#C5D1E2" />, <TrashSelectedIcon key="selected" />],
};

export function rootIcon(name: keyof typeof rootIcons, selected: boolean) {
  return rootIcons[name][selected ? 1 : 0];
}

export const folderIcon = <Folder size={15} strokeWidth={1.6} />;
export const tagIcon = <Tag size={15} strokeWidth={1.6} />;

import type { PopoverPosition } from "@mui/material/Popover";
import type { TagEntity } from "../../../sdk/index.ts";
import type { MessageId } from "../../texts/AppMessages.ts";
import { useText } from "../../texts/useText.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { NamePopover } from "./NamePopover.tsx";

interface NewTagPopoverProps {
  titleID: MessageId;
  /** The parent's guid; none for the top level. */
  parentTag: string | undefined;
  anchorPosition: PopoverPosition;
  onCreated: (tag: TagEntity) => void;
  onClose: () => void;
}

/** Creates a tag in the current knowledge base, which for a team is a folder. */
export function NewTagPopover({ titleID, parentTag, onCreated, ...popover }: NewTagPopoverProps) {
  const store = useAppStore();
  const text = useText();
  const verify = (name: string) => {
    if (!store.trees.hasSameChildTag(parentTag, name)) return "";
    return text(store.isPersonalKb ? "note.add.tagExisted" : "folder.duplicationOfName");
  };
  const create = async (name: string) => onCreated(await store.requireKb().tagApi.createTag(name, parentTag));
  return <NamePopover id="new-tag-popover" title={text(titleID)} verify={verify} onSubmit={create} {...popover} />;
}

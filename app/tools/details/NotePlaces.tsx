import { styled } from "@mui/material/styles";
import { union, without } from "es-toolkit";
import { ChevronRight, Folder, Plus, Tag } from "lucide-react";
import { observer } from "mobx-react-lite";
import { Fragment, useEffect, useState } from "react";
import { PanelIconButton, PanelNote, PanelRow } from "../../editorext/toolbarKit/panelParts.tsx";
import { useCurrentNote } from "../../viewkit/NoteContext.ts";
import { useNoteKbServices } from "../../viewkit/useNoteKbServices.ts";
import { getFolderDisplayName } from "../../store/folders/folderNames.ts";
import { useText } from "../../texts/useText.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { TextButton } from "../../uikit/controls/TextButton.tsx";
import { ChipButton } from "../../uikit/inputs/ChipButton.tsx";
import { toastOnError } from "../../uikit/notices/toast.ts";
import { useConfirmedRequest } from "../../uikit/notices/useRequest.ts";
import { folderItems, type LocationItem, tagChain, tagItems } from "./noteLocation.ts";
import { NoteTagPopover } from "./NoteTagPopover.tsx";
import { showLocation } from "./showLocation.ts";
import { useNoteChange } from "./useNoteChange.ts";

const Wrapping = styled(PanelRow)(({ theme }) => ({
  flexWrap: "wrap",
  gap: 4,
  "& svg": { flex: "none", color: theme.color.noteInfoIcon },
  "& > button": { maxWidth: 200, overflow: "hidden", textOverflow: "ellipsis" },
}));

/** Where the page's note is kept, and the tags of a personal one. Each leads to its place in the left pane. */
export const NotePlaces = observer(function NotePlaces() {
  const store = useAppStore();
  const text = useText();
  const ask = useConfirmedRequest();
  const note = useCurrentNote();
  const { kb, tagApi } = useNoteKbServices();
  const changeNote = useNoteChange();
  const [addButton, setAddButton] = useState<HTMLElement | null>(null);
  // Not the store's: those are of the current knowledge base, which need not be the note's.
  const [tags, setTags] = useState<LocationItem[]>([]);
  useEffect(() => {
    const reading = tagApi.getTreeTags().then((tree) => setTags(tagItems(tree)));
    logFailure(reading, "Failed to read the tags");
  }, [tagApi, note.tags]);

  const show = (item: LocationItem) => toastOnError(showLocation(store, note, item));
  const nameOf = ({ type, key, name }: LocationItem) => {
    const topFolder = type === "folder" && store.trees.getRootFolder(key);
    return topFolder ? getFolderDisplayName(text, topFolder) : name;
  };
  const changeTags = (change: (guids: string[]) => string[]) =>
    changeNote(({ tagGuids }) => ({ tags: change(tagGuids).join("*") }));
  const askToRemove = ({ key }: LocationItem) =>
    ask(
      {
        titleId: "folderMenu.deleteTagConfirmText",
        contentId: "folderMenu.deleteContent",
        confirmationId: "folderMenu.deleteConfirmDelete",
        dangerousConfirm: true,
      },
      () => changeTags((guids) => without(guids, key)),
    );

  const location = kb.personal ? folderItems(note) : tagChain(tags, note.tagGuids[0]);
  const ownTags = note.tagGuids.flatMap((guid) => tags.find(({ key }) => key === guid) ?? []);
  return (
    <>
      <PanelNote>{text("note.location")}</PanelNote>
      <Wrapping>
        <Folder size={16} />
        {location.length === 0 && (kb.personal ? text("common.personalNotes") : kb.name)}
        {location.map((item, index) => (
          <Fragment key={item.key}>
            {index > 0 && <ChevronRight size={14} />}
            <TextButton title={nameOf(item)} onClick={() => show(item)}>
              {nameOf(item)}
            </TextButton>
          </Fragment>
        ))}
      </Wrapping>
      {kb.personal && (
        <>
          <PanelRow>
            <PanelNote className="grow">{text("note.tag")}</PanelNote>
            <PanelIconButton labelId="note.add.tag" onClick={(event) => setAddButton(event.currentTarget)}>
              <Plus />
            </PanelIconButton>
          </PanelRow>
          <Wrapping>
            {ownTags.length === 0 && text("note.nothingTag")}
            {ownTags.map((tag) => (
              <ChipButton
                key={tag.key}
                startIcon={<Tag size={14} />}
                onClick={() => show(tag)}
                onRemove={() => askToRemove(tag)}
              >
                {tag.name}
              </ChipButton>
            ))}
          </Wrapping>
        </>
      )}
      {addButton && (
        <NoteTagPopover
          anchorEl={addButton}
          tags={tags}
          onAdd={(tagGuid) => changeTags((guids) => union(guids, [tagGuid]))}
          onClose={() => setAddButton(null)}
        />
      )}
    </>
  );
});

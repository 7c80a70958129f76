import { styled } from "@mui/material/styles";
import { uniqBy } from "es-toolkit";
import { useState } from "react";
import { useNoteKbServices } from "../../viewkit/useNoteKbServices.ts";
import { useText } from "../../texts/useText.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { OrvInput } from "../../uikit/controls/OrvInput.tsx";
import { OrvMenuItem } from "../../uikit/controls/OrvMenuItem.tsx";
import { DialogButton } from "../../uikit/dialogs/dialogKit.tsx";
import { useRequest } from "../../uikit/notices/useRequest.ts";
import { FieldPopover } from "./FieldPopover.tsx";
import type { LocationItem } from "./noteLocation.ts";
import { describeFailure } from "../../uikit/notices/describeFailure.ts";

const Field = styled(OrvInput<LocationItem>)({ width: 240 });

interface NoteTagPopoverProps {
  anchorEl: HTMLElement;
  /** All tags of the note's knowledge base. */
  tags: readonly LocationItem[];
  onAdd: (tagGuid: string) => Promise<void>;
  onClose: () => void;
}

/** Gives the page's note a tag: the first one of that name, or a new one at the top level. */
export function NoteTagPopover({ tags, onAdd, ...popover }: NoteTagPopoverProps) {
  const { trees } = useAppStore();
  const { tagApi } = useNoteKbServices();
  const text = useText();
  const { busy, run } = useRequest();
  const [typed, setTyped] = useState("");
  const [error, setError] = useState("");
  const suggestions = uniqBy(tags, ({ name }) => name);

  const add = async (name: string) => {
    if (!name) return setError(text("note.add.tagNull"));
    let tagGuid = suggestions.find((tag) => tag.name === name)?.key;
    if (!tagGuid) {
      ({ tagGuid } = await tagApi.createTag(name));
      await trees.refreshTags();
    }
    await onAdd(tagGuid);
    popover.onClose();
  };
  const submit = () => run(() => add(typed.trim()).catch((err: unknown) => setError(describeFailure(err))));

  return (
    <FieldPopover id="new-note-tag-popover" titleId="note.add.tag" error={error} {...popover}>
      <Field
        autoFocus
        autoComplete
        value={typed}
        error={!!error}
        inputProps={{ "aria-label": text("note.tag") }}
        selectList={suggestions}
        filterMenuItem={({ name }, value) => name.includes(value)}
        renderMenuItem={({ name }) => <OrvMenuItem onClick={() => setTyped(name)}>{name}</OrvMenuItem>}
        onSelectItem={({ name }) => setTyped(name)}
        onChange={({ target }) => {
          setTyped(target.value);
          setError("");
        }}
        onEnterInput={submit}
      />
      <DialogButton id="button.add" disabled={!typed} loading={busy} onClick={submit} />
    </FieldPopover>
  );
}

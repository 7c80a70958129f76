import Chip from "@mui/material/Chip";
import { styled } from "@mui/material/styles";
import { union, without } from "es-toolkit";
import { type KeyboardEvent, useEffect, useRef, useState } from "react";
import type { MemberPermission } from "../../../sdk/index.ts";
import { validateEmail, validateMobile } from "../../uikit/inputs/contactRules.ts";
import { PanelNote } from "../../editorext/toolbarKit/panelParts.tsx";
import { useCurrentNote } from "../../viewkit/NoteContext.ts";
import { useNoteKbServices } from "../../viewkit/useNoteKbServices.ts";
import { useText } from "../../texts/useText.ts";
import { isComposingKey } from "../../uikit/controls/isComposingKey.ts";
import { DialogFooter } from "../../uikit/dialogs/dialogKit.tsx";
import { SettingButton } from "../../uikit/dialogs/settingKit.tsx";
import { OrvSelect } from "../../uikit/inputs/OrvSelect.tsx";
import { toast } from "../../uikit/notices/toast.ts";
import { useRequest } from "../../uikit/notices/useRequest.ts";
import { PERMISSION_LOOKS, permissionItem, PERMISSIONS } from "./MemberPermissionSelect.tsx";
import { SubPage } from "./SubPage.tsx";

/** Ends an address, as Enter does. It is looked for in the text, since input methods don't name their keys. */
const MARK = /[\s,，、､;；]$/;

const isAddress = (text: string) => validateEmail(text.trim()) || validateMobile(text.trim());

const AddressBox = styled("label")(({ theme }) => ({
  display: "flex",
  flexWrap: "wrap",
  alignContent: "start",
  gap: 4,
  boxSizing: "border-box",
  minHeight: 120,
  maxHeight: 200,
  margin: "4px 0",
  padding: 8,
  overflowY: "auto",
  scrollbarWidth: "thin",
  border: `1px solid ${theme.borderColor.orvInput}`,
  borderRadius: 6,
  backgroundColor: theme.backgroundColor.textArea,
  cursor: "text",
  "&:focus-within": { borderColor: theme.borderColor.orvInputFocus },
  // Not an input, so that the long placeholder can wrap.
  "& textarea": {
    width: "100%",
    padding: 2,
    border: 0,
    outline: 0,
    color: "inherit",
    background: "none",
    font: "inherit",
    fontSize: 14,
    resize: "none",
  },
  "& ::placeholder": { color: theme.color.placeholder },
}));

/** Lets people into the page's note, by e-mail address or mobile number. */
export function InviteCollaboratorsPage({ onGoBack }: { onGoBack: () => void }) {
  const text = useText();
  const { docGuid } = useCurrentNote();
  const { shareApi } = useNoteKbServices();
  const { busy, run } = useRequest();
  const input = useRef<HTMLTextAreaElement>(null);
  const [addresses, setAddresses] = useState<string[]>([]);
  const [typed, setTyped] = useState("");
  const [permission, setPermission] = useState<MemberPermission>("r");
  const canCommit = isAddress(typed);
  useEffect(() => input.current?.focus(), []);

  const commit = (text = typed) => {
    setAddresses(union(addresses, [text.trim()]));
    setTyped("");
  };
  const take = (text: string) => {
    const before = text.replace(MARK, "");
    if (before !== text && isAddress(before)) commit(before);
    else setTyped(text);
  };
  const handleKey = (event: KeyboardEvent) => {
    if (isComposingKey(event)) return;
    if (event.key === "Backspace" && !typed) setAddresses(addresses.slice(0, -1));
    if (event.key !== "Enter") return;
    event.preventDefault();
    if (canCommit) commit();
  };

  const invite = async () => {
    await shareApi.createMembers(docGuid, permission, addresses);
    void toast.success(text("success.inviteMembers"));
    setAddresses([]);
    input.current?.focus();
  };

  const placeholder = text("note.inviteCollaboratorInputPlaceholder");
  return (
    <SubPage bar={<span>{text("note.inviteCollaborator")}</span>} onGoBack={onGoBack}>
      <AddressBox>
        {addresses.map((chip) => (
          <Chip key={chip} size="small" label={chip} onDelete={() => setAddresses(without(addresses, chip))} />
        ))}
        <textarea
          ref={input}
          aria-label={placeholder}
          placeholder={placeholder}
          spellCheck={false}
          value={typed}
          onChange={({ target, nativeEvent }) =>
            (nativeEvent as InputEvent).isComposing ? setTyped(target.value) : take(target.value)
          }
          onCompositionEnd={({ currentTarget }) => take(currentTarget.value)}
          onKeyDown={handleKey}
          onBlur={() => canCommit && commit()}
        />
      </AddressBox>
      <PanelNote>{text("note.permission")}</PanelNote>
      <OrvSelect
        value={permission}
        inputProps={{ "aria-label": text("note.permission") }}
        selectList={PERMISSIONS}
        renderValue={(value) => text(PERMISSION_LOOKS[value].textId)}
        renderMenuItem={(value) => permissionItem(text, value, value === permission)}
        onChange={({ target }) => setPermission(target.value)}
      />
      <DialogFooter>
        <SettingButton
          id="button.add"
          loading={busy}
          disabled={addresses.length === 0 && !canCommit}
          onClick={() => addresses.length > 0 && run(invite, "error.inviteMembers")}
        />
      </DialogFooter>
    </SubPage>
  );
}

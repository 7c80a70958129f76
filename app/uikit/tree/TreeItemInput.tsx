import { type KeyboardEvent, useEffect, useRef } from "react";
import { useText } from "../../texts/useText.ts";
import { isComposingKey } from "../controls/isComposingKey.ts";

/** The renaming of one item in its row. */
export interface TreeEdit {
  id: string;
  /** Why a changed name is refused, or "". */
  verify: (name: string) => string;
  /** Only with a changed name that isn't refused. When it rejects, the field stays with what was typed. */
  onSubmit: (name: string) => Promise<unknown>;
  /** The edit has ended in any way. */
  onClose: () => void;
}

interface TreeItemInputProps {
  label: string;
  edit: TreeEdit;
  invalid: boolean;
  onError: (text: string) => void;
}

/** Enter and leaving the field submit; Escape doesn't. */
export function TreeItemInput({ label, edit, invalid, onError }: TreeItemInputProps) {
  const text = useText();
  const field = useRef<HTMLInputElement>(null);
  /** The row, or the note in which somebody was writing when they opened the menu. */
  const startedFrom = useRef<Element>(null);
  const errorOf = (name: string) => (name === label ? "" : edit.verify(name));

  // Not sooner: the menu that asked for the edit gives the focus back as it goes.
  useEffect(() => {
    startedFrom.current = document.activeElement;
    field.current?.focus();
    field.current?.select();
  }, []);

  const handleKey = (event: KeyboardEvent<HTMLInputElement>) => {
    const modified = event.ctrlKey || event.altKey || event.shiftKey || event.metaKey;
    if (modified || isComposingKey(event) || (event.key !== "Enter" && event.key !== "Escape")) return;
    event.preventDefault();
    if (event.key === "Escape") event.currentTarget.value = label;
    const { current: origin } = startedFrom;
    const row = event.currentTarget.closest<HTMLElement>("[role=treeitem]");
    if (origin instanceof HTMLElement && origin !== document.body && origin.isConnected) origin.focus();
    else row?.focus();
  };

  const finish = (name: string) => {
    const isWanted = name.trim() && name !== label && !errorOf(name);
    onError("");
    if (isWanted) edit.onSubmit(name).then(edit.onClose, () => {});
    else edit.onClose();
  };

  return (
    <input
      ref={field}
      aria-label={text("folderMenu.rename")}
      aria-invalid={invalid}
      defaultValue={label}
      onChange={(event) => onError(errorOf(event.target.value))}
      onKeyDown={handleKey}
      onBlur={(event) => finish(event.target.value)}
    />
  );
}

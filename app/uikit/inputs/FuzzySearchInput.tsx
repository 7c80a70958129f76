import { styled } from "@mui/material/styles";
import { matchSorter } from "match-sorter";
import type { KeyboardEvent } from "react";
import { isComposingKey } from "../controls/isComposingKey.ts";

const Field = styled("input")(({ theme }) => ({
  boxSizing: "border-box",
  height: 32,
  padding: "0 14px",
  border: "1px solid transparent",
  borderRadius: 16,
  outline: 0,
  color: theme.color.baseText,
  backgroundColor: theme.backgroundColor.searchInput,
  font: "inherit",
  "&:focus": { borderColor: theme.borderColor.searchBoxHover },
}));

interface FuzzySearchInputProps<Key extends string, Item extends Record<Key, string>> {
  defaultList: Item[];
  searchKey: Key;
  placeholder: string;
  /** Gets the list to show. */
  onSearchEnd: (list: Item[]) => void;
}

/** Enter narrows a list, for as long as the field has the focus. */
export function FuzzySearchInput<Key extends string, Item extends Record<Key, string>>(
  props: FuzzySearchInputProps<Key, Item>,
) {
  const { defaultList, searchKey, placeholder, onSearchEnd } = props;

  const handleKey = (event: KeyboardEvent<HTMLInputElement>) => {
    if (isComposingKey(event)) return;
    const { type, key, currentTarget: field } = event;
    if (type === "keyup" ? key === "Backspace" && !field.value : key === "Escape") field.blur();
    else if (type === "keydown" && key === "Enter" && field.value) {
      onSearchEnd(matchSorter(defaultList, field.value, { keys: [searchKey] }));
    } else return;
    event.preventDefault();
    event.stopPropagation();
  };

  return (
    <Field
      role="searchbox"
      aria-label={placeholder}
      placeholder={placeholder}
      onKeyDown={handleKey}
      onKeyUp={handleKey}
      onBlur={(event) => {
        event.target.value = "";
        onSearchEnd(defaultList);
      }}
    />
  );
}

import ClickAwayListener from "@mui/material/ClickAwayListener";
import IconButton from "@mui/material/IconButton";
import InputBase, { type InputBaseProps } from "@mui/material/InputBase";
import { styled } from "@mui/material/styles";
import { Eye, EyeOff } from "lucide-react";
import { Fragment, type KeyboardEvent, type ReactNode, useId, useState } from "react";
import { useText } from "../../texts/useText.ts";
import { classNames } from "../classNames.ts";
import { DropDownIcon } from "../window/windowIcons.tsx";
import { entryId, InputDropdown } from "./InputDropdown.tsx";
import { InputError, type InputErrorOptions } from "./InputError.tsx";
import { isComposingKey } from "./isComposingKey.ts";
import { keepFocus } from "./keepFocus.ts";
import { SECRET_AUTOCOMPLETE } from "./secretAutocomplete.ts";
import { useDropdownState } from "./useDropdownState.ts";

const Frame = styled("div")(({ theme }) => ({
  position: "relative",
  display: "flex",
  alignItems: "center",
  gap: 4,
  boxSizing: "border-box",
  minHeight: 32,
  padding: "1px 10px",
  border: `1px solid ${theme.borderColor.orvInput}`,
  borderRadius: 6,
  color: theme.color.baseText,
  backgroundColor: theme.backgroundColor.textArea,
  "&.focused, &.error": { padding: "0 9px", borderWidth: 2 },
  "&.focused": { borderColor: theme.borderColor.orvInputFocus, backgroundColor: theme.backgroundColor.orvInputFocus },
  "&.error": { borderColor: theme.borderColor.errorInput, backgroundColor: theme.backgroundColor.errorInput },
}));

const Field = styled(InputBase)({
  flex: 1,
  minWidth: 0,
  alignSelf: "stretch",
  color: "inherit",
  fontSize: 14,
  "& input": { height: "100%", padding: 0 },
});

const FieldButton = styled(IconButton)({
  padding: 0,
  color: "#B2BCCD",
  "&:hover": { color: "#448AFF", background: "none" },
});

type FieldProps = Pick<
  InputBaseProps,
  | "onChange"
  | "placeholder"
  | "type"
  | "multiline"
  | "disabled"
  | "autoFocus"
  | "inputRef"
  | "onFocus"
  | "onBlur"
  | "onKeyDown"
  | "startAdornment"
  | "endAdornment"
  | "error"
  | "className"
  | "inputProps"
>;

export interface OrvInputProps<Item> extends FieldProps {
  value: string;
  /** Enter, unless it confirms an input method's candidate or chooses from the open list. */
  onEnterInput?: (event: KeyboardEvent) => void;
  /** The error text. Keep the record's identity: each new one shows the text again. */
  options?: InputErrorOptions;
  /** Offers the button that shows a password. */
  visible?: boolean;
  /** A button at the end opens the list. */
  selectable?: boolean;
  /** The list opens while there is a value and shows the items that match it. */
  autoComplete?: boolean;
  selectList?: readonly Item[];
  /** Normally an `OrvMenuItem` whose click chooses the item. */
  renderMenuItem?: (item: Item) => ReactNode;
  filterMenuItem?: (item: Item, value: string) => boolean;
  /** An item was chosen with Enter. */
  onSelectItem?: (item: Item) => void;
  popoverPaperClassName?: string;
  classesProps?: { focused?: string };
}

/**
 * The application's text input, with an optional list of choices under it. The placeholder is its spoken name. Browsers keep
 * the account's password out of it, unless `inputProps` ask for that one with their `autoComplete`.
 */
export function OrvInput<Item = never>(props: OrvInputProps<Item>) {
  const { value, type = "text", error = false, autoComplete = false, selectList = [], filterMenuItem } = props;
  const text = useText();
  const [focused, setFocused] = useState(false);
  const [passwordShown, setPasswordShown] = useState(false);
  const dropdown = useDropdownState(value);
  const listId = useId();
  const items =
    autoComplete && value && filterMenuItem ? selectList.filter((item) => filterMenuItem(item, value)) : selectList;

  const hasEntries = dropdown.isOpen && items.length > 0;
  const combobox = {
    role: "combobox",
    "aria-autocomplete": autoComplete ? "list" : "none",
    "aria-expanded": hasEntries,
    "aria-controls": hasEntries ? listId : undefined,
    "aria-activedescendant": hasEntries ? entryId(listId, dropdown.position) : undefined,
  } as const;

  const handleListKey = (event: KeyboardEvent) => {
    if (isComposingKey(event)) return;
    if (event.key === "Enter" && hasEntries) {
      event.preventDefault();
      const item = items[dropdown.position];
      if (item !== undefined) props.onSelectItem?.(item);
      dropdown.close();
    } else if ((event.key === "ArrowDown" || event.key === "ArrowUp") && !props.multiline) {
      event.preventDefault();
      if (props.selectable && !dropdown.isOpen) dropdown.open();
      else dropdown.move(event.key === "ArrowDown" ? 1 : -1, items.length);
    } else if (event.key === "Tab") {
      dropdown.close();
    } else if (event.key === "Escape" && hasEntries) {
      // The next one is for the dialog around the field.
      event.stopPropagation();
      dropdown.close();
    }
  };

  const handleKeyDown: InputBaseProps["onKeyDown"] = (event) => {
    if (event.key === "Enter" && !isComposingKey(event)) {
      if (hasEntries) return;
      props.onEnterInput?.(event);
    }
    props.onKeyDown?.(event);
  };

  let end = props.endAdornment;
  if (error) {
    end = <InputError options={props.options} />;
  } else if (props.selectable) {
    end = (
      <FieldButton
        aria-label={text("input.showChoices")}
        // Tab leads on to the next field. In this one, the arrows open the list.
        tabIndex={-1}
        aria-expanded={dropdown.isOpen}
        disabled={props.disabled}
        onClick={({ currentTarget, detail }) => {
          if (dropdown.isOpen) return dropdown.close();
          dropdown.open();
          // Pressed without a mouse. The field tells the entry that the arrows reach.
          if (detail === 0) currentTarget.parentElement?.querySelector("input")?.focus();
        }}
      >
        <DropDownIcon />
      </FieldButton>
    );
  }

  // A field that is disabled while it has the focus gets no blur event.
  const active = focused && !props.disabled;
  return (
    <ClickAwayListener onClickAway={dropdown.close}>
      <Frame
        className={classNames(
          props.className,
          active && "focused",
          active && props.classesProps?.focused,
          error && "error",
        )}
        onKeyDown={handleListKey}
      >
        {props.startAdornment}
        <Field
          value={value}
          type={passwordShown ? "text" : type}
          placeholder={props.placeholder}
          multiline={props.multiline}
          disabled={props.disabled}
          autoFocus={props.autoFocus}
          error={error}
          inputRef={props.inputRef}
          inputProps={{
            "aria-label": props.placeholder,
            autoComplete: type === "password" ? SECRET_AUTOCOMPLETE : undefined,
            ...((props.selectable || autoComplete) && combobox),
            ...props.inputProps,
          }}
          onChange={(event) => {
            if (autoComplete) dropdown.followTyping();
            props.onChange?.(event);
          }}
          onKeyDown={handleKeyDown}
          onFocus={(event) => {
            setFocused(true);
            props.onFocus?.(event);
          }}
          onBlur={(event) => {
            setFocused(false);
            if (event) props.onBlur?.(event);
          }}
        />
        {type === "password" && props.visible && (
          <FieldButton
            aria-label={text(passwordShown ? "input.hidePassword" : "input.showPassword")}
            tabIndex={-1}
            onMouseDown={keepFocus}
            onClick={() => setPasswordShown(!passwordShown)}
          >
            {passwordShown ? <Eye size={18} /> : <EyeOff size={18} />}
          </FieldButton>
        )}
        {end}
        {dropdown.isOpen && (
          <InputDropdown
            id={listId}
            label={props.placeholder}
            entries={items.map((item, index) => (
              <Fragment key={index}>{props.renderMenuItem?.(item)}</Fragment>
            ))}
            position={dropdown.position}
            className={props.popoverPaperClassName}
            onItemClicked={dropdown.close}
          />
        )}
      </Frame>
    </ClickAwayListener>
  );
}

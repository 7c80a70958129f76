import IconButton from "@mui/material/IconButton";
import { styled } from "@mui/material/styles";
import { Search, X } from "lucide-react";
import {
  type ChangeEvent,
  type ComponentProps,
  type FocusEvent,
  type KeyboardEvent,
  type Ref,
  useImperativeHandle,
  useRef,
  useState,
} from "react";
import { useText } from "../../texts/useText.ts";
import { logFailure } from "../notices/logFailure.ts";
import { classNames } from "../classNames.ts";
import { isComposingKey } from "../controls/isComposingKey.ts";
import { keepFocus } from "../controls/keepFocus.ts";
import { Loading } from "../controls/Loading.tsx";

const Pill = styled("div")(({ theme }) => ({
  display: "flex",
  alignItems: "center",
  boxSizing: "border-box",
  height: 32,
  padding: "0 3px",
  overflow: "hidden",
  border: "1px solid transparent",
  borderRadius: 16,
  color: theme.color.baseText,
  backgroundColor: theme.backgroundColor.searchInput,
  "&:hover, &:focus-within": { borderColor: theme.borderColor.searchBoxHover },
  "& input": {
    flex: 1,
    width: 0,
    padding: "0 2px",
    border: 0,
    outline: 0,
    background: "none",
    color: "inherit",
    font: "inherit",
  },
  "& input::placeholder": { color: theme.color.searchBoxInputPlaceholder },
  "&:not(:hover, :focus-within, .placeholder-always) input::placeholder": { color: "transparent" },
  "& button": { flex: "none", width: 24, height: 24, padding: 0, borderRadius: 12, color: theme.color.searchIcon },
  "&:not(:focus-within) input:placeholder-shown + button": { display: "none" },
}));

export interface SearchBoxHandle {
  /** Selects a former search, so that the next letter replaces it. */
  focus(): void;
  /** Empties the field without leaving the search. */
  clear(): void;
}

interface SearchBoxProps extends Pick<ComponentProps<"div">, "className" | "style" | "onClick" | "onTransitionEnd"> {
  ref?: Ref<SearchBoxHandle>;
  /** Enter. A failure is the caller's to show. */
  onSearch?: (text: string) => Promise<void> | void;
  /** Escape, the cross, or leaving the empty field. */
  onExitSearch: () => void;
  onChange?: (event: ChangeEvent<HTMLInputElement>) => void;
  onFocus?: (event: FocusEvent<HTMLInputElement>) => void;
  onClickSearchIcon?: () => void;
  placeholder?: string;
  showPlaceholderAlways?: boolean;
}

/** The pill-shaped search field. It keeps its text itself. */
export function SearchBox({ ref, onSearch, onExitSearch, ...props }: SearchBoxProps) {
  const text = useText();
  const field = useRef<HTMLInputElement>(null);
  const [runningSearches, setRunningSearches] = useState(0);
  const placeholder = props.placeholder || text("searchBox.placeholder");

  const clear = () => {
    if (field.current) field.current.value = "";
  };
  const focus = () => {
    field.current?.focus();
    field.current?.select();
  };
  useImperativeHandle(ref, () => ({ focus, clear }), []);

  const exit = () => {
    clear();
    // Leaving the empty field reports the exit.
    if (document.activeElement === field.current) field.current?.blur();
    else onExitSearch();
  };

  const search = async (query: string) => {
    setRunningSearches((count) => count + 1);
    try {
      await onSearch?.(query);
    } finally {
      setRunningSearches((count) => count - 1);
    }
  };

  const handleKey = (event: KeyboardEvent<HTMLInputElement>) => {
    if (isComposingKey(event)) return;
    const { value } = event.currentTarget;
    if (event.key === "Escape") exit();
    else if (event.key === "Enter" && value) logFailure(search(value), "Failed to search");
    else return;
    event.preventDefault();
    event.stopPropagation();
  };

  return (
    <Pill
      className={classNames(props.showPlaceholderAlways && "placeholder-always", props.className)}
      style={props.style}
      onClick={props.onClick}
      onTransitionEnd={props.onTransitionEnd}
    >
      <IconButton
        aria-label={text("common.search")}
        tabIndex={-1}
        onMouseDown={keepFocus}
        onClick={props.onClickSearchIcon ?? (() => field.current?.focus())}
      >
        {runningSearches > 0 ? <Loading size={18} /> : <Search size={16} />}
      </IconButton>
      <input
        ref={field}
        role="searchbox"
        autoComplete="off"
        aria-label={placeholder}
        placeholder={placeholder}
        onChange={props.onChange}
        onFocus={props.onFocus}
        onBlur={(event) => {
          if (!event.currentTarget.value) onExitSearch();
        }}
        onKeyDown={handleKey}
      />
      <IconButton aria-label={text("searchBox.clear")} tabIndex={-1} onMouseDown={keepFocus} onClick={exit}>
        <X size={14} />
      </IconButton>
    </Pill>
  );
}

import { useState } from "react";

/**
 * Whether the list under an input is open and which entry is highlighted. Only typing opens a self-filtering list,
 * so the chosen item's text, which usually becomes the value, doesn't open it again.
 */
export function useDropdownState(value: string) {
  const [openedBy, setOpenedBy] = useState<"button" | "typing">();
  const [position, setPosition] = useState(0);
  return {
    isOpen: openedBy === "button" || (openedBy === "typing" && value !== ""),
    position,
    open: () => setOpenedBy("button"),
    close: () => setOpenedBy(undefined),
    followTyping: () => {
      setOpenedBy("typing");
      setPosition(0);
    },
    /** Moves the highlight among `count` entries, around the ends. */
    move: (step: 1 | -1, count: number) => {
      if (count > 0) setPosition((position + step + count) % count);
    },
  };
}

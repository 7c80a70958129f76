import { lighten, styled } from "@mui/material/styles";
import { useLayoutEffect, useRef } from "react";
import { classNames } from "../classNames.ts";

const GLIDE = { duration: 250, easing: "cubic-bezier(0.5, 0.15, 0, 0.98)" };
const FADE = { duration: 200, easing: "cubic-bezier(0.4, 0, 0.2, 1)" };

const Box = styled("div")(({ theme }) => ({
  position: "absolute",
  inset: "0 0 0 4px",
  zIndex: -1,
  borderRadius: 7,
  backgroundColor: theme.backgroundColor.leftPaneSelectedItem,
  transition: `background-color ${FADE.duration}ms ${FADE.easing}`,
  "&.error": { border: `2px solid ${theme.borderColor.errorInput}`, backgroundColor: theme.backgroundColor.errorInput },
}));

const ErrorText = styled("div")(({ theme }) => ({
  position: "absolute",
  inset: "100% 0 auto 4px",
  zIndex: 1,
  minHeight: 24,
  padding: 4,
  // The pane is dark in every theme, and the usual red too dim on it.
  color: lighten(theme.color.error, 0.35),
  backgroundColor: theme.backgroundColor.leftPane,
  fontSize: 12,
  lineHeight: "16px",
  textAlign: "right",
}));

/** Where on the screen a box stood that has been taken away in the update now under way. */
let departedTop: number | undefined;

/**
 * The background of the selected row, and the frame of a name that is refused. It lives in the row, so it follows
 * scrolling without measuring; when the selection moves, the new row's box glides in from where the old one stood.
 */
export function TreeSelectionHighlight({ errorText }: { errorText?: string }) {
  const box = useRef<HTMLDivElement>(null);

  useLayoutEffect(() => {
    const element = box.current;
    if (!element || matchMedia("(prefers-reduced-motion)").matches) return undefined;
    if (departedTop === undefined) element.animate({ opacity: [0, 1] }, FADE);
    else element.animate({ translate: [`0 ${departedTop - element.getBoundingClientRect().top}px`, "0 0"] }, GLIDE);
    return () => {
      departedTop = element.getBoundingClientRect().top;
      queueMicrotask(() => (departedTop = undefined));
    };
  }, []);

  return (
    <>
      <Box ref={box} className={classNames("orvella-tree-item-selected-highlight", errorText && "error")} />
      {errorText && <ErrorText role="alert">{errorText}</ErrorText>}
    </>
  );
}

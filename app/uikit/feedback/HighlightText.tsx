import { styled } from "@mui/material/styles";
import { Fragment, memo, type ReactNode } from "react";
import { splitHighlights } from "./splitHighlights.ts";

const Hit = styled("mark")(({ theme }) => ({
  color: theme.palette.mode === "dark" ? "#FF9A94" : "#C9201C",
  background: "none",
}));

interface HighlightTextProps {
  /** Several passages are shown with an ellipsis between them. */
  text: string | readonly string[];
  onRenderHighlight?: (hit: string) => ReactNode;
}

/** Text from a search, with its hits marked. */
export const HighlightText = memo(function HighlightText({ text, onRenderHighlight }: HighlightTextProps) {
  const passages = typeof text === "string" ? [text] : text;
  return passages
    .flatMap((passage, index) => [...(index > 0 ? [{ text: " ... ", hit: false }] : []), ...splitHighlights(passage)])
    .map((piece, index) => (
      <Fragment key={index}>
        {piece.hit ? (onRenderHighlight?.(piece.text) ?? <Hit>{piece.text}</Hit>) : piece.text}
      </Fragment>
    ));
});

import CircularProgress from "@mui/material/CircularProgress";
import { useText } from "../../texts/useText.ts";

/** A spinner that keeps its size in a row. */
export function Loading({ size, className }: { size?: number; className?: string }) {
  const text = useText();
  return (
    <CircularProgress size={size} className={className} aria-label={text("common.loading")} sx={{ flexShrink: 0 }} />
  );
}

import { clamp } from "es-toolkit";

/** A pie that fills clockwise. It always shows a sliver. */
export function PercentageRing({ percentage, size }: { percentage: number; size: number }) {
  const filled = clamp(Math.round(percentage), 1, 100);
  const background = `conic-gradient(#C4C4C4 ${filled}%, #E7E7E7 0)`;
  return (
    <span
      role="img"
      aria-label={`${Math.round(percentage)}%`}
      style={{ display: "inline-block", flex: "none", width: size, height: size, borderRadius: "50%", background }}
    />
  );
}

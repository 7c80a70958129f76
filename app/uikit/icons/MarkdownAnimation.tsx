import { keyframes, styled } from "@mui/material/styles";

const slideUp = keyframes({ "0%": { translate: "0 0" }, "67%, 100%": { translate: "0 -88px" } });

const Letters = styled("g")({
  animation: `${slideUp} 2.75s ease-in-out`,
  "@media (prefers-reduced-motion: reduce)": { animation: "none" },
});

/** An M and an S that pass through a rounded square, `loop` times; then the M stands still. */
export function MarkdownAnimation({ size, loop }: { size: number; loop: number }) {
  return (
    <svg
      width={size}
      height={size}
      viewBox="0 0 72 72"
      fill="none"
      stroke="#448AFF"
      strokeWidth={4}
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden
    >
      <rect x={12} y={12} width={48} height={48} rx={10} />
      <svg x={14} y={14} width={44} height={44}>
        <Letters style={{ animationIterationCount: loop }}>
          <path d="M12 31V13l10 12 10-12v18" />
          <path d="M29 59c-3-4-14-3-14 2 0 7 14 3 14 10 0 5-11 6-14 2" />
          <path d="M12 119v-18l10 12 10-12v18" />
        </Letters>
      </svg>
    </svg>
  );
}

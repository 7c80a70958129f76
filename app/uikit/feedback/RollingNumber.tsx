import { styled } from "@mui/material/styles";
import { type CSSProperties, useLayoutEffect, useRef } from "react";

const STRIP = Array.from({ length: 30 }, (_, cell) => cell % 10).join("\n");

const Row = styled("span")({
  display: "inline-flex",
  fontVariantNumeric: "tabular-nums",
  "& .column": { height: "1lh", overflow: "hidden" },
  // Drawn by the style, so that the strip's digits are no text of the page.
  "& .strip": { display: "block", whiteSpace: "pre", "&::before": { content: "attr(data-strip)" } },
});

/** The strip holds the digits three times, and rests in the middle copy. */
const shift = (cell: number) => `translateY(${-(10 + cell)}lh)`;

function DigitColumn({ digit, value }: { digit: number; value: number }) {
  const strip = useRef<HTMLSpanElement>(null);
  const before = useRef({ digit: 0, value: -Infinity });

  useLayoutEffect(() => {
    let from = before.current.digit;
    const grew = value > before.current.value;
    before.current = { digit, value };
    if (from === digit || matchMedia("(prefers-reduced-motion)").matches) return;
    // Starting in a neighbouring copy keeps the column rolling the way the number went.
    if (grew && digit < from) from -= 10;
    if (!grew && digit > from) from += 10;
    strip.current?.animate(
      { transform: [shift(from), shift(digit)] },
      { duration: 500, easing: "cubic-bezier(0.2, 1, 0.4, 1)" },
    );
  }, [digit, value]);

  return (
    <span className="column">
      <span ref={strip} className="strip" data-strip={STRIP} style={{ transform: shift(digit) }} />
    </span>
  );
}

interface RollingNumberProps {
  animateToNumber: number;
  fontStyle?: CSSProperties;
  includeComma?: boolean;
}

/** A whole number whose digits roll to each new value. */
export function RollingNumber({ animateToNumber: value, fontStyle, includeComma = false }: RollingNumberProps) {
  const shown = value.toLocaleString("en-US", { useGrouping: includeComma, maximumFractionDigits: 0 });
  return (
    <Row role="img" aria-label={shown} className="animated-container" style={fontStyle}>
      {Array.from(shown, (character, index) => {
        // Counted from the right, so that units stay paired with units.
        const place = shown.length - index;
        if (!/\d/.test(character)) return <span key={place}>{character}</span>;
        return <DigitColumn key={place} digit={Number(character)} value={Math.abs(value)} />;
      })}
    </Row>
  );
}

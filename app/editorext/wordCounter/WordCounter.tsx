import { styled } from "@mui/material/styles";
import { debounce } from "es-toolkit";
import { type Ref, useEffect, useImperativeHandle, useMemo, useState } from "react";
import { useText } from "../../texts/useText.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import { PopoverInfo } from "../../uikit/feedback/PopoverInfo.tsx";
import { RollingNumber } from "../../uikit/feedback/RollingNumber.tsx";
import { countWord } from "./countWord.ts";
import type { WordCountResult } from "./countWords.ts";

const COUNT_DELAY_MS = 100;
const LINES = ["words", "wordsWithPunctuation", "asianChars", "chars", "charsWithSpace"] as const;

const Count = styled("div")(({ theme }) => ({
  padding: "6px 0",
  fontSize: 12,
  color: theme.color.toolbarModalSubTitle,
}));
const Details = styled("div")({
  padding: "12px 16px",
  fontSize: 13,
  lineHeight: "24px",
  "& strong": { fontSize: 14, fontWeight: 600 },
});

export interface WordCounterHandle {
  updateText(text: string): void;
}

/** The number of words beside a note, with the other counts under the pointer. */
export function WordCounter({ ref }: { ref?: Ref<WordCounterHandle> }) {
  const text = useText();
  const [result, setResult] = useState<WordCountResult>();
  const updateText = useMemo(
    () => debounce((content: string) => logFailure(countWord(content).then(setResult), "countWord"), COUNT_DELAY_MS),
    [],
  );
  useImperativeHandle(ref, () => ({ updateText }), [updateText]);
  useEffect(() => updateText.cancel, [updateText]);

  if (!result?.words) return null;
  const details = (
    <Details>
      <strong>{text("wordCounter")}</strong>
      {LINES.map((line) => (
        <div key={line}>{text(`wordCounter.${line}`, { value: result[line].toLocaleString("en-US") })}</div>
      ))}
    </Details>
  );
  return (
    <PopoverInfo placement="left" detailContent={details}>
      <Count role="group" aria-label={text("wordCounter")} className="word-counter">
        <RollingNumber animateToNumber={result.words} includeComma />
      </Count>
    </PopoverInfo>
  );
}

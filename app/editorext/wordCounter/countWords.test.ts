import { expect, test } from "vitest";
import { countWords } from "./countWords.ts";

test.each([
  ["", { words: 0, chars: 0, charsWithSpace: 0 }],
  [
    "hello, world",
    { words: 2, wordsWithPunctuation: 3, nonAsianChars: 10, asianChars: 0, chars: 11, charsWithSpace: 12 },
  ],
  ["你好ab。", { words: 3, asianChars: 2, nonAsianWords: 1, nonAsianChars: 2, punctuations: 1, chars: 5 }],
  ["that's\n42", { nonAsianWords: 3, punctuations: 1, chars: 8 }],
  ["a😀b", { words: 2, chars: 4, punctuations: 0 }],
])("%j", (text, counts) => {
  expect(countWords(text)).toMatchObject(counts);
});

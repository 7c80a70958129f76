/** All counts are in UTF-16 code units, so a character beyond the basic plane is two and never a letter. */
export interface WordCountResult {
  words: number;
  wordsWithPunctuation: number;
  chars: number;
  charsWithSpace: number;
  nonAsianWords: number;
  nonAsianChars: number;
  /** Each of them is a word of its own. */
  asianChars: number;
  punctuations: number;
}

const Kind = { unknown: 0, asian: 1, space: 2, word: 3, punctuation: 4, other: 5 };

const ASIAN = /[\u3040-\u318f\u3300-\u337f\u3400-\u3d2d\u4e00-\u9fff\uf900-\ufaff\uac00-\ud7af]/;

/** The kind of every code unit that has been met. */
const kinds = new Uint8Array(0x10000);

function classify(char: string): number {
  if (ASIAN.test(char)) return Kind.asian;
  if (/\s/.test(char)) return Kind.space;
  if (/[\p{L}\p{N}]/u.test(char)) return Kind.word;
  return /\p{P}/u.test(char) ? Kind.punctuation : Kind.other;
}

export function countWords(text = ""): WordCountResult {
  let [spaces, nonAsianWords, nonAsianChars, asianChars, punctuations] = [0, 0, 0, 0, 0];
  let previous = Kind.unknown;
  for (let i = 0; i < text.length; i++) {
    const kind = (kinds[text.charCodeAt(i)] ||= classify(text.charAt(i)));
    if (kind === Kind.word) {
      nonAsianChars++;
      if (previous !== Kind.word) nonAsianWords++;
    } else if (kind === Kind.asian) asianChars++;
    else if (kind === Kind.space) spaces++;
    else if (kind === Kind.punctuation) punctuations++;
    previous = kind;
  }
  const words = nonAsianWords + asianChars;
  return {
    words,
    wordsWithPunctuation: words + punctuations,
    chars: text.length - spaces,
    charsWithSpace: text.length,
    nonAsianWords,
    nonAsianChars,
    asianChars,
    punctuations,
  };
}

interface TextPiece {
  text: string;
  hit: boolean;
}

/** Splits at the search service's marks, "<em>" and "</em>". Everything else, markup too, is plain text. */
export function splitHighlights(marked: string): TextPiece[] {
  return marked
    .split(/<em>(.*?)<\/em>/s)
    .map((text, index) => ({ text, hit: index % 2 === 1 }))
    .filter(({ text }) => text);
}

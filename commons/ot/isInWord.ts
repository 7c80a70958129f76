/** Of scripts that write without blanks. Each may begin a word. */
const UNSPACED = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}]/u;

/** Whether a word goes on here. */
export function isInWord(text: string, at: number): boolean {
  const after = text.charAt(at);
  return /[\p{L}\p{N}]{2}/u.test(text.charAt(at - 1) + after) && !UNSPACED.test(after);
}

/** Whether a text can be cut here without cutting a word or taking its brackets and punctuation away. */
export function isWordEdge(text: string, at: number): boolean {
  const [before, after] = [text.charAt(at - 1), text.charAt(at)];
  if (!before || !after) return true;
  return !/[<\p{Ps}\p{Pi}]/u.test(before) && !/[>\p{Pe}\p{Pf}\p{Po}]/u.test(after) && !isInWord(text, at);
}

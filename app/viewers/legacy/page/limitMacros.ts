/** The part of the typesetter's insides that reads TeX. */
export interface TexReader {
  _: {
    input: {
      tex: {
        TexParser: { default: { prototype: { parse: (this: unknown, ...input: unknown[]) => unknown } } };
        TexError: { default: new (id: string, message: string) => Error };
      };
    };
  };
}

/** Honest macros and chemical formulas expand to some times their length. */
const STEPS_PER_LETTER = 10;
const FREE_STEPS = 30_000;

/**
 * Ends formulas whose macros expand without measure. Each letter and command that the typesetter reads is a step, and a
 * few lines of macros could make millions of them, while the whole application waits.
 * @returns To be called before each typesetting, with the length of the text that holds the formulas.
 */
export function limitMacros({ _: { input } }: TexReader): (textLength: number) => void {
  const { TexParser, TexError } = input.tex;
  const { prototype } = TexParser.default;
  const { parse } = prototype;
  let stepsLeft = 0;
  prototype.parse = function (...step) {
    if (stepsLeft-- <= 0) throw new TexError.default("TooLong", "This takes too long to draw.");
    return parse.apply(this, step);
  };
  return (textLength) => (stepsLeft = FREE_STEPS + STEPS_PER_LETTER * textLength);
}

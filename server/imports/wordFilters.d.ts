declare module "word-extractor/lib/filters.js" {
  const filters: {
    /** Turns the control characters of the binary format into text. */
    clean(text: string): string;
  };
  export default filters;
}

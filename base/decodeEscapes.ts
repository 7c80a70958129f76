/** As `decodeURIComponent`, but not every percent sign need belong to an address. */
export function decodeEscapes(text: string): string {
  return text.replace(/(?:%[\da-f]{2})+/gi, (escapes) => {
    try {
      return decodeURIComponent(escapes);
    } catch {
      // No UTF-8: the signs belong to a name.
      return escapes;
    }
  });
}

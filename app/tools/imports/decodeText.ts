import { analyse } from "chardet";

/** The detector reads every byte that it is given, and this many tell enough. */
const SAMPLE_BYTES = 64 * 1024;

function tryDecoding(bytes: Uint8Array, charset: string): string | undefined {
  try {
    return new TextDecoder(charset, { fatal: true }).decode(bytes);
  } catch {
    // Not this character set, or one that the page does not know; the caller tries the next.
    return undefined;
  }
}

/** UTF-8 of which a few characters are damaged, as where a file was cut off. Other sets hardly ever look like it. */
function decodeDamagedUtf8(bytes: Uint8Array): string | undefined {
  const text = new TextDecoder().decode(bytes);
  const [damaged = 0, sound = 0] = [/\ufffd/g, /[^\0-\x7f\ufffd]/g].map((chars) => text.match(chars)?.length);
  return damaged <= sound ? text : undefined;
}

/** The text of a file in whichever character set; nothing for a file that is no text. */
export function decodeText(bytes: Uint8Array, language: string): string | undefined {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return tryDecoding(bytes, "utf-16le");
  if (bytes[0] === 0xfe && bytes[1] === 0xff) return tryDecoding(bytes, "utf-16be");
  const sample = bytes.subarray(0, SAMPLE_BYTES);
  if (sample.includes(0)) return undefined;
  // Text in another set is hardly ever valid UTF-8, whereas the detector can only guess at a short one.
  const utf8 = tryDecoding(bytes, "utf-8") ?? decodeDamagedUtf8(bytes);
  if (utf8 !== undefined) return utf8;
  const declared = /<meta[^>]+charset=["']?([\w-]+)/i.exec(new TextDecoder("latin1").decode(sample))?.[1];
  // Of a few words the detector cannot tell one Asian set from another. The person's language decides then.
  const likely = language === "tw" ? "Big5" : "GB18030";
  // What all sets share tells nothing, and may be most of a long file.
  const telling = bytes.findIndex((byte) => byte > 0x7f);
  const guesses = analyse(bytes.subarray(telling, telling + SAMPLE_BYTES))
    .sort((a, b) => b.confidence - a.confidence || Number(b.name === likely) - Number(a.name === likely))
    .map(({ name }) => name)
    .filter((name) => !name.startsWith("UTF-"));
  for (const charset of declared ? [declared, ...guesses] : guesses) {
    const text = tryDecoding(bytes, charset);
    if (text !== undefined) return text;
  }
  return undefined;
}

/**
 * Also where a tablet asks for desktop sites: it calls itself another system then, but keeps this platform's name, with
 * a "1" at its end. No computer has that, nor a Chromebook with such a processor.
 */
export function isAndroid(): boolean {
  return /Android/i.test(navigator.userAgent) || navigator.platform === "Linux armv81";
}

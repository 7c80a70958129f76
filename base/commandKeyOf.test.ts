import { expect, test } from "vitest";
import { commandKeyOf } from "./commandKeyOf.ts";

const OPTION = { metaKey: true, altKey: true };

test.each([
  { layout: "German", key: "z", code: "KeyY", means: "z" },
  { layout: "German", key: "Z", code: "KeyY", means: "z" },
  { layout: "German", key: "ö", code: "Semicolon", means: "ö" },
  { layout: "German", key: "€", code: "KeyE", altKey: true, means: "€" },
  { layout: "French", key: "&", code: "Digit1", means: "1" },
  { layout: "French", key: "1", code: "Digit1", means: "1" },
  { layout: "French", key: "-", code: "Digit6", means: "-" },
  { layout: "French", key: "/", code: "Period", means: "/" },
  { layout: "Thai", key: "-", code: "Digit3", means: "3" },
  { layout: "Czech", key: "+", code: "Digit1", means: "1" },
  { layout: "Czech", key: "ě", code: "Digit2", means: "2" },
  { layout: "Turkish", key: "ı", code: "KeyI", means: "i" },
  { layout: "Turkish F", key: "ç", code: "KeyB", means: "b" },
  { layout: "Turkish F", key: "ı", code: "KeyR", means: "i" },
  { layout: "Turkish", key: "₺", code: "KeyT", altKey: true, means: "₺" },
  { layout: "Polish", key: "ł", code: "KeyL", altKey: true, means: "ł" },
  { layout: "Dvorak", key: ",", code: "KeyW", means: "," },
  { layout: "Dvorak", key: "'", code: "KeyQ", means: "'" },
  { layout: "Bépo", key: "Dead", code: "KeyY", means: "Dead" },
  { layout: "Hebrew", key: "'", code: "KeyW", means: "w" },
  { layout: "Russian", key: "И", code: "KeyB", means: "b" },
  { layout: "Russian", key: "ю", code: "Period", means: "." },
  { layout: "Arabic", key: "لا", code: "KeyB", means: "b" },
  { layout: "Arabic", key: "/", code: "KeyL", means: "l" },
  { layout: "US", key: "End", code: "Numpad1", means: "End" },
  { layout: "an input method's", key: "Process", code: "KeyB", means: "Process" },
  { layout: "a Mac's", key: "Dead", code: "KeyE", ...OPTION, means: "e" },
  { layout: "a Polish Mac's", key: "ł", code: "KeyL", ...OPTION, means: "l" },
])("$layout $key at $code is $means", ({ means, layout: _, ...press }) => {
  expect(commandKeyOf({ metaKey: false, altKey: false, ...press })).toBe(means);
});

import { expect, test } from "vitest";
import { decryptText, encryptText, genKey } from "./cipher.ts";

const key = genKey("ann", "sésame");

test("opens what OpenSSL has written", () => {
  expect(key).toBe("8a8da702c891bd326ac6646b8eb2b1a8");
  const check = "f7abfb1de98dda84e5270ac7311029d7c227742102efe552a565bf29fe013199";
  expect(decryptText(`${check}U2FsdGVkX18NTRutZRTyc5auW1KAV+2Ma/gSPeKEdT0=`, key)).toBe("PIN 密码");
});

test.each(["", "two\nlines 🔑", "\ufeffx"])("%j comes back from a cipher text that is new each time", (text) => {
  const stored = encryptText(text, key);
  expect(decryptText(stored, key)).toBe(text);
  expect(encryptText(text, key)).not.toBe(stored);
});

test("an empty text is stored as the marker", () => {
  expect(encryptText("", key)).toHaveLength(172);
});

test("nothing opens with another password or owner, or once it is changed", () => {
  const stored = encryptText("secret", key);
  for (const other of [genKey("ann", "Sésame"), genKey("ann", "sésame "), genKey("bob", "sésame")])
    expect(decryptText(stored, other)).toBeUndefined();
  for (const damaged of ["", stored.slice(0, -4), `${stored}A`]) expect(decryptText(damaged, key)).toBeUndefined();
});

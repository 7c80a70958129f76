import { expect, test } from "vitest";
import { genLockerAESPassword } from "./appLock/genLockerAESPassword.ts";
import { validateEmail, validateMobile, withAreaCode } from "../uikit/inputs/contactRules.ts";
import { findCertPasswordFault } from "../viewkit/certPasswordRules.ts";
import { describeLastLogin } from "./security/describeLastLogin.ts";

test("an e-mail address is ASCII, with one @ and a dot in its domain", () => {
  const valid = ["a@b.c", "first.last+tag@mail-1.example.org", "_@_._"];
  const invalid = ["", "a@b", "a@b@c.d", "a..b@c.d", ".a@b.c", "a@b.c.", "a@b+c.d", "ä@b.c", "a b@c.d", "#1@b.c"];
  expect([...valid, ...invalid].filter(validateEmail)).toEqual(valid);
});

test.each([
  ["+86", "13800138000", "13800138000", true],
  ["+86", "1380013800", "1380013800", false],
  ["+7", "9161234567", "+7-9161234567", true],
  ["-1", "+49-301234", "+49-301234", true],
  ["-1", "+49301234", "+49301234", false],
])("the area code %s and the number %s", (code, typed, sent, valid) => {
  expect(withAreaCode(code, typed)).toBe(sent);
  expect(validateMobile(sent)).toBe(valid);
});

test.each([
  ["pass word", "pass word", "error.password.notSpace"],
  ["secret", "", "error.password.notNull"],
  ["secret", "secreT", "error.password.notSame"],
  ["short", "short", "error.password.minLength"],
  ["before", "before", "error.password.same"],
  ["secret", "secret", undefined],
])("the certificate password %j, confirmed with %j", (password, again, fault) => {
  expect(findCertPasswordFault(password, again, "before")).toBe(fault);
});

test.each([
  [{ ip: "10.0.0.1", city: "China|0|Beijing|0|Net" }, " China Beijing 10.0.0.1"],
  [{ ip: "10.0.0.1", city: "China|0|0|0|0" }, " China 10.0.0.1"],
  [{ ip: "10.0.0.1", city: "0|0|0|0|0" }, " 10.0.0.1"],
  [{ ip: "", city: "China|0|0|0|0" }, ""],
])("the last login from %j", (place, ending) => {
  const lastLoginTime = new Date(2024, 2, 5, 17, 4).getTime();
  expect(describeLastLogin({ lastLoginTime, ...place })).toBe(`2024-03-05 17:04${ending}`);
});

// Computed with Node's own Base64 reader and cipher.
test.each([
  ["0f8fad5b-d9cb-469f-a165-70867728950e", "yxi/d3EIbs37NUw3r/DflmrYW68oFgAG0XsLgaW1k1g="],
  ["a.b_c-d", "T9k/rWAMnb4SPz+oK3Kquw=="],
  ["abcde", "t+dlDbQS3Ubn5Kj5tELQCw=="],
  ["abc=def", "ENTieo4TuCracOcK4ZRXCQ=="],
])("the lock verifier of %s is what stored settings hold", async (userGuid, stored) => {
  expect(await genLockerAESPassword(userGuid, "secret ")).toBe(stored);
});

import { expect, test } from "vitest";
import { checkLoginFields } from "./loginFields.ts";

const filled = { userId: "ann@example.com", password: "123456", password2: "123456", serverUrl: "notes.lan" };

test.each([
  ["login", { password2: "", serverUrl: "" }, undefined],
  ["login", { userId: " ", password: "" }, "login.noUserId"],
  ["login", { password: "" }, "login.noPassword"],
  ["privateServer", { password: "12345", serverUrl: "" }, "error.passwordTooShort"],
  ["privateServer", { serverUrl: "" }, "login.noServerUrl"],
  ["privateServer", { password2: "" }, undefined],
  ["signUp", { password2: "" }, "login.noConfirmPassword"],
  ["signUp", { password2: "654321" }, "login.passwordMismatch"],
] as const)("%s with %o", (mode, changes, textId) => {
  expect(checkLoginFields({ ...filled, ...changes }, mode)?.textId).toBe(textId);
});

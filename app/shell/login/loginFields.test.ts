import { expect, test } from "vitest";
import { checkLoginFields, toServerUrl } from "./loginFields.ts";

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

test.each([
  ["10.0.0.5:8080", "http://10.0.0.5:8080"],
  ["httpd.lan", "http://httpd.lan"],
  [" HTTPS://notes.example.com/ ", "HTTPS://notes.example.com"],
])("the typed server %s", (typed, url) => {
  expect(toServerUrl(typed)).toBe(url);
});

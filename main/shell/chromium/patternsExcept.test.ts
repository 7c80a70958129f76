import { escapeRegExp } from "es-toolkit";
import { expect, test } from "vitest";
import { patternsExcept } from "./patternsExcept.ts";

const patterns = patternsExcept(["app.localhost", "as.app.localhost"]);

test.each([
  ["http://app.localhost/index.html", false],
  ["http://as.app.localhost:31578/ks/upload", false],
  ["https://app.localhost/", true],
  ["http://app.localhost.example.com/", true],
  ["http://app.local/", true],
  ["http://as.example.com/?to=http://app.localhost/", true],
  ["http://a:8080/", true],
  ["http://127.0.0.1/", true],
  ["http://[::1]/", true],
])("%s is matched: %s", (url, isMatched) => {
  expect(patterns.some((pattern) => url.startsWith(pattern.slice(0, -1)))).toBe(isMatched);
});

test.each([
  ["https://notes.example/files?a=1&~", false],
  ["https://notes.example/files?a=1", true],
  ["https://notes.example/files?", true],
  ["https://notes.example/", true],
  ["https://notes.example:8443/files?a=1&~", true],
  ["https://other.example/files?a=1&~", true],
  ["http://[::1]:81/files?a=1&~", false],
  ["http://[::1]/files?a=1&~", true],
])("with servers whose large bodies are left alone, %s is matched: %s", (url, isMatched) => {
  const toRegExp = (pattern: string) =>
    new RegExp(`^${pattern.replaceAll(/\\?./g, (token) => (token === "*" ? ".*" : escapeRegExp(token.slice(-1))))}$`);
  const all = patternsExcept(["app.localhost"], ["https://notes.example", "http://[::1]:81"]);
  expect(all.some((pattern) => toRegExp(pattern).test(url))).toBe(isMatched);
});

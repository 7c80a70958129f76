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

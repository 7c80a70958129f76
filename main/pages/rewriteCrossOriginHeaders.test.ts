import { expect, test } from "vitest";
import { rewriteCrossOriginHeaders } from "./rewriteCrossOriginHeaders.ts";

const OURS = "http://orvella.localhost/";

test.each([
  { origin: undefined, referrer: OURS, rewritten: true },
  { origin: "*", referrer: OURS, rewritten: true },
  { origin: "https://other.example", referrer: OURS, rewritten: false },
  { origin: "*", referrer: "https://sign-in.example/", rewritten: false },
  { origin: "*", referrer: "http://orvella.localhost.evil.example/", rewritten: false },
  { origin: undefined, referrer: "", rewritten: false },
])("origin $origin for a request from $referrer", ({ origin, referrer, rewritten }) => {
  const headers = rewriteCrossOriginHeaders(
    { etag: ["1"], ...(origin && { "access-control-allow-origin": [origin] }) },
    referrer,
  );
  if (!rewritten) return expect(headers).toBeUndefined();
  expect(headers).toMatchObject({ etag: ["1"], "Access-Control-Allow-Origin": ["http://orvella.localhost"] });
  expect(headers).not.toHaveProperty("access-control-allow-origin");
});

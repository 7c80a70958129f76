import { expect, onTestFinished, test } from "vitest";
import { getSealedWindow, openSealedPage } from "./openSealedPage.ts";

// The refusal comes from the outer page: only there may the policy stand, or Safari loads no script.
test("the script has no origin, and can't lead its frame elsewhere", async () => {
  const frame = document.createElement("iframe");
  onTestFinished(() => frame.remove());
  const origin = new Promise((resolve) =>
    addEventListener("message", ({ source, data }) => source === getSealedWindow(frame) && resolve(data)),
  );
  const script = "<script>parent.parent.postMessage(origin, '*'); location = 'http://localhost/'</script>";
  openSealedPage(frame, "default-src 'none'; script-src 'unsafe-inline'; style-src 'unsafe-inline'", script);
  const refusal = new Promise<SecurityPolicyViolationEvent>((resolve) =>
    frame.contentDocument?.addEventListener("securitypolicyviolation", resolve),
  );
  expect(await origin).toBe("null");
  expect((await refusal).effectiveDirective).toBe("frame-src");
});

import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { renderPage } from "../../testing/renderPage.tsx";
import { SocialLoginDialog } from "./SocialLoginDialog.tsx";

test("only the dialog's own frame, at the sign-in page's origin, signs somebody in", async () => {
  const onSuccess = vi.fn();
  renderPage(<SocialLoginDialog open url="http://127.0.0.1:9/login" onClose={() => {}} onSuccess={onSuccess} />);
  const frame = page.getByTitle("socialLoginIframe");
  await expect.element(frame).toBeInTheDocument();
  const { contentWindow } = frame.element() as HTMLIFrameElement;
  const post = (userId: string, source: Window | null, origin: string) =>
    window.dispatchEvent(new MessageEvent("message", { data: { userId, accessToken: "t" }, source, origin }));

  post("other window", window, "http://127.0.0.1:9");
  post("other origin", contentWindow, "http://evil.example");
  post("ann", contentWindow, "http://127.0.0.1:9");
  expect(onSuccess.mock.calls).toEqual([[{ userId: "ann", accessToken: "t" }]]);
});

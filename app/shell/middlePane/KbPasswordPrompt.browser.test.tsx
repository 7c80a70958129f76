import { expect, inject, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { rendererSdk } from "../../../sdk/index.ts";
import { getAppStore } from "../../store/useAppStore.ts";
import { renderPage } from "../../testing/renderPage.tsx";
import { KbPasswordPrompt } from "./KbPasswordPrompt.tsx";

test("only the certificate's password is kept and passed on", async () => {
  const store = getAppStore();
  const userId = `${crypto.randomUUID()}@example.com`;
  const account = await rendererSdk.accountApi.register(userId, "secret-1", inject("serverUrl"));
  await store.setCurrentUser(rendererSdk.getUserService(account));
  onTestFinished(() => store.sync.stopKeepAliveTimer());
  const { kb, certApi } = store.requireKb();
  await certApi.initCert("open sesame");
  const onOK = vi.fn<(password: string) => void>();
  renderPage(<KbPasswordPrompt open kb={kb} onOK={onOK} onCancel={() => {}} />);

  await page.getByPlaceholder("password").fill("open");
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByText("Invalid password or failed to download cert.")).toBeVisible();
  expect(store.getCertPassword(kb.kbGuid)).toBeUndefined();

  await userEvent.keyboard("open sesame{Enter}");
  await expect.poll(() => onOK.mock.calls).toEqual([["open sesame"]]);
  expect(store.getCertPassword(kb.kbGuid)).toBe("open sesame");
});

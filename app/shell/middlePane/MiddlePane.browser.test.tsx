import { expect, inject, onTestFinished, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { rendererSdk } from "../../../sdk/index.ts";
import { MESSAGES_ITEM_ID } from "../../store/categoryItem.ts";
import { getAppStore } from "../../store/useAppStore.ts";
import { renderPage } from "../../testing/renderPage.tsx";
import { MiddlePane } from "./MiddlePane.tsx";

test("hits stand in the place of the messages, until the search is left or the messages are chosen again", async () => {
  const store = getAppStore();
  const userId = `${crypto.randomUUID()}@example.com`;
  const account = await rendererSdk.accountApi.register(userId, "secret-1", inject("serverUrl"));
  await store.setCurrentUser(rendererSdk.getUserService(account));
  onTestFinished(() => store.sync.stopKeepAliveTimer());
  await expect.poll(() => store.noteList.notesOptions.key).toBe("/");
  renderPage(<MiddlePane />);
  const chooseMessages = () => store.category.setSelectedCategoryItem({ type: "message", id: MESSAGES_ITEM_ID });
  const messages = page.getByText("Mark all read");
  await chooseMessages();

  for (const leave of [() => userEvent.keyboard("{Escape}"), chooseMessages]) {
    await expect.element(messages).toBeVisible();
    await page.getByRole("searchbox").fill("nowhere");
    await userEvent.keyboard("{Enter}");
    await expect.element(page.getByText("No notes found")).toBeVisible();
    await expect.element(messages).not.toBeInTheDocument();
    await leave();
  }
  await expect.element(messages).toBeVisible();
});

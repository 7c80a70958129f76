import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { OrvSdkError, type UserApi } from "../../../sdk/index.ts";
import { renderPage } from "../../testing/renderPage.tsx";
import { LinkedAccounts } from "./LinkedAccounts.tsx";

const line = (name: string) => page.getByRole("group", { name });

/** Our own server links no accounts, so this one stands in for a server that does. */
function showAccounts(snsStatus: Record<string, string>) {
  const bindingPage = new Blob(["<script>window.answer = (result) => parent.postMessage(result, '*')</script>"], {
    type: "text/html",
  });
  const userApi = {
    getSnsInfo: async () => ({ snsStatus: { ...snsStatus } }),
    getBindSnsUrl: () => URL.createObjectURL(bindingPage),
    unBoundSns: vi.fn<UserApi["unBoundSns"]>(),
  };
  renderPage(<LinkedAccounts userApi={userApi as unknown as UserApi} />);
  return userApi;
}

async function answerFromFrame(result: object): Promise<void> {
  const find = () =>
    Reflect.get(document.querySelector("iframe")?.contentWindow ?? {}, "answer") as (result: object) => void;
  await expect.poll(find).toBeDefined();
  find()(result);
}

test("an account is linked by the result of the binding frame, and of nobody else", async () => {
  const status: Record<string, string> = {};
  showAccounts(status);
  await line("WeiBo").getByRole("button").click();
  postMessage({ from: "orvella" }, "*");
  await answerFromFrame({ from: "elsewhere" });
  await answerFromFrame({ from: "orvella", error: { returnMessage: "taken" } });
  await expect.element(page.getByText("Failed to bind the SNS account: taken")).toBeVisible();
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();

  await line("WeiBo").getByRole("button").click();
  status.openid_sina_alias = "ann";
  await answerFromFrame({ from: "orvella" });
  await expect.element(line("WeiBo")).toHaveTextContent("Bound @ann");
});

test("the only way to sign in can't be unlinked; another one's line goes with it", async () => {
  const status: Record<string, string> = { openid_wps_alias: "ann" };
  const { unBoundSns } = showAccounts(status);
  unBoundSns.mockRejectedValueOnce(OrvSdkError.error(36010, "refused"));
  await line("WPS").getByRole("button", { name: "Unbound" }).click();
  await expect.element(page.getByText("Please add an email in Account Settings")).toBeVisible();

  unBoundSns.mockImplementation(async () => delete status.openid_wps_alias);
  await line("WPS").getByRole("button", { name: "Unbound" }).click();
  await expect.element(line("WPS")).not.toBeInTheDocument();
});

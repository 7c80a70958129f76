import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { Code, Extern, OrvSdkError } from "../../../sdk/index.ts";
import { renderPage } from "../../testing/renderPage.tsx";
import { CertPasswordPrompt } from "./CertPasswordPrompt.tsx";

test("takes only a possible password, and stays open with the reason until the work succeeds", async () => {
  const onClose = vi.fn<() => void>();
  const callback = vi.fn<(password: string) => Promise<void>>(async (password) => {
    if (password !== "secret7") throw new OrvSdkError(Code.AuthError, "error password", Extern.Encrypt);
  });
  renderPage(
    <CertPasswordPrompt
      open
      type="encrypt"
      anchorPosition={{ left: 9, top: 9 }}
      callback={callback}
      onClose={onClose}
    />,
  );
  const field = page.getByLabelText("Input Password");

  for (const impossible of ["short", "six ch"]) {
    await field.fill(impossible);
    await expect.element(page.getByRole("button", { name: "Encryption" })).toBeDisabled();
    await userEvent.keyboard("{Enter}");
  }
  expect(callback).not.toHaveBeenCalled();

  await field.fill("secret");
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByText("Invalid password")).toBeVisible();
  expect(onClose).not.toHaveBeenCalled();

  await userEvent.keyboard("secret7");
  await expect.element(page.getByText("Invalid password")).not.toBeInTheDocument();
  await userEvent.keyboard("{Enter}");
  await expect.poll(() => onClose.mock.calls).toEqual([[{}, "ok"]]);
});

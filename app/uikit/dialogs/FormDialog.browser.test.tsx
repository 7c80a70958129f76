import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { renderPage } from "../../testing/renderPage.tsx";
import { FormDialog, FormField } from "./FormDialog.tsx";

test("a browser finds the field for the account's name beside its password, and people don't", async () => {
  const onCommit = vi.fn(() => Promise.resolve());
  const onChange = () => {};
  renderPage(
    <FormDialog titleId="setting.updatedPassword" canCommit onCommit={onCommit} onClose={() => {}}>
      <FormField labelId="setting.Email" autoFocus value="" onChange={onChange} />
      <FormField
        type="password"
        labelId="setting.oldPassword"
        inputProps={{ autoComplete: "current-password" }}
        value="secret"
        onChange={onChange}
      />
    </FormDialog>,
  );
  await expect.element(page.getByPlaceholder("Email")).toHaveFocus();
  const name = document.querySelector("input[autocomplete=username]");
  expect(name).not.toBeNull();
  expect(name).not.toBeVisible();
  await userEvent.keyboard("{Tab}");
  await expect.element(page.getByPlaceholder("Old Password")).toHaveFocus();
  await userEvent.keyboard("{Enter}");
  expect(onCommit).toHaveBeenCalledOnce();
});

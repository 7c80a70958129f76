import { useState } from "react";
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

test.each([
  ["its field", "wrong{Enter}"],
  ["another field", "wrong{Tab}{Enter}"],
])("the next word replaces a password that was refused from %s", async (_place, keys) => {
  const tried: string[] = [];
  function Form() {
    const [password, setPassword] = useState("");
    const [refused, setRefused] = useState(false);
    const refuse = () => Promise.resolve(setRefused(true)).then(() => void tried.push(password));
    return (
      <FormDialog titleId="setting.deleteAccountTitle" canCommit onCommit={refuse} onClose={() => {}}>
        <FormField
          autoFocus
          type="password"
          labelId="setting.password"
          value={password}
          error={refused ? {} : undefined}
          onChange={setPassword}
        />
        <FormField labelId="setting.Email" value="" onChange={() => {}} />
      </FormDialog>
    );
  }
  renderPage(<Form />);
  await expect.element(page.getByPlaceholder("Password")).toHaveFocus();
  await userEvent.keyboard(keys);
  await expect.poll(() => tried).toEqual(["wrong"]);
  await userEvent.keyboard("right{Enter}");
  await expect.poll(() => tried).toEqual(["wrong", "right"]);
});

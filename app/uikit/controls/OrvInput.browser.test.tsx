import { useState } from "react";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { renderPage } from "../../testing/renderPage.tsx";
import { OrvInput, type OrvInputProps } from "./OrvInput.tsx";
import { OrvMenuItem } from "./OrvMenuItem.tsx";

function Fruit(props: Partial<OrvInputProps<string>>) {
  const [value, setValue] = useState("");
  return (
    <OrvInput
      placeholder="Fruit"
      value={value}
      onChange={(event) => setValue(event.target.value)}
      selectList={["apple", "apricot", "pear"]}
      filterMenuItem={(item, typed) => item.startsWith(typed)}
      renderMenuItem={(item) => <OrvMenuItem onClick={() => setValue(item)}>{item}</OrvMenuItem>}
      onSelectItem={setValue}
      {...props}
    />
  );
}

const field = page.getByPlaceholder("Fruit");

test("typing filters the list; arrows wrap; Enter chooses without submitting and the list stays closed", async () => {
  const onEnterInput = vi.fn();
  renderPage(<Fruit autoComplete onEnterInput={onEnterInput} />);
  await field.fill("ap");
  await expect.element(page.getByRole("listbox")).toHaveTextContent(/^appleapricot$/);
  await userEvent.keyboard("{ArrowUp}");
  const chosen = page.getByRole("option", { name: "apricot", selected: true }).element();
  expect(field.element().getAttribute("aria-activedescendant")).toBe(chosen.id);
  await userEvent.keyboard("{Enter}");
  await expect.element(field).toHaveValue("apricot");
  await expect.element(page.getByRole("listbox")).not.toBeInTheDocument();
  expect(onEnterInput).not.toHaveBeenCalled();
  await userEvent.keyboard("{Enter}");
  expect(onEnterInput).toHaveBeenCalledTimes(1);
});

test("Enter submits at once what is in no entry of the list", async () => {
  const onEnterInput = vi.fn();
  renderPage(<Fruit autoComplete onEnterInput={onEnterInput} />);
  await field.fill("fig");
  await userEvent.keyboard("{Enter}");
  expect(onEnterInput).toHaveBeenCalledTimes(1);
});

test("the dropdown button offers every item", async () => {
  renderPage(<Fruit selectable />);
  await page.getByRole("button").click();
  await page.getByRole("option", { name: "pear" }).click();
  await expect.element(field).toHaveValue("pear");
  await expect.element(page.getByRole("listbox")).not.toBeInTheDocument();
});

test("the list opens above a field at the window's lower edge", async () => {
  renderPage(
    <div style={{ position: "fixed", bottom: 0 }}>
      <Fruit selectable />
    </div>,
  );
  await page.getByRole("button").click();
  await expect.element(page.getByRole("option", { name: "pear" })).toBeInViewport({ ratio: 1 });
});

test("an arrow opens the list of a field, and Tab leads past its button", async () => {
  renderPage(
    <>
      <Fruit selectable />
      <OrvInput placeholder="Price" value="" />
    </>,
  );
  await field.click();
  await userEvent.keyboard("{ArrowDown}{Escape}");
  await expect.element(page.getByRole("listbox")).not.toBeInTheDocument();
  await userEvent.keyboard("{ArrowDown}{ArrowDown}{Enter}");
  await expect.element(field).toHaveValue("apricot");
  await userEvent.keyboard("{Tab}");
  await expect.element(page.getByPlaceholder("Price")).toHaveFocus();
});

test("the Enter that confirms an input method's candidate doesn't submit", () => {
  const [onEnterInput, onKeyDown] = [vi.fn(), vi.fn()];
  renderPage(<Fruit onEnterInput={onEnterInput} onKeyDown={onKeyDown} />);
  field.element().dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", isComposing: true, bubbles: true }));
  expect([onEnterInput.mock.calls.length, onKeyDown.mock.calls.length]).toEqual([0, 1]);
});

test("showing a password leaves the focus in the field", async () => {
  renderPage(<Fruit type="password" visible autoFocus />);
  await page.getByRole("button", { name: "Show password" }).click();
  await expect.element(field).toHaveAttribute("type", "text");
  await expect.element(field).toHaveFocus();
});

test("the browser may fill the account's password only into a field that asks for it", async () => {
  renderPage(
    <>
      <Fruit type="password" />
      <Fruit type="password" placeholder="Account" inputProps={{ autoComplete: "current-password" }} />
    </>,
  );
  await expect.element(field).toHaveAttribute("autocomplete", "one-time-code");
  await expect.element(page.getByLabelText("Account")).toHaveAttribute("autocomplete", "current-password");
});

import MenuItem from "@mui/material/MenuItem";
import { range } from "es-toolkit";
import { createRef } from "react";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { renderPage } from "../../testing/renderPage.tsx";
import { ConfirmInput } from "./ConfirmInput.tsx";
import { InputDialog } from "./InputDialog.tsx";
import { OrvSelect } from "./OrvSelect.tsx";
import { SearchBox, type SearchBoxHandle } from "./SearchBox.tsx";
import { SearchChipBar } from "./SearchChipBar.tsx";

test("a search box searches on Enter alone, keeps its text until the next one, and exits once on Escape", async () => {
  const calls: string[] = [];
  const box = createRef<SearchBoxHandle>();
  renderPage(
    <SearchBox ref={box} onSearch={(text) => void calls.push(text)} onExitSearch={() => calls.push("exit")} />,
  );
  const field = page.getByRole("searchbox");
  await userEvent.type(field, "{Enter}tea");
  field.element().dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", isComposing: true, bubbles: true }));
  await userEvent.keyboard("{Enter}{Tab}");
  expect(calls).toEqual(["tea"]);
  const isAndroid = vi.spyOn(navigator, "userAgent", "get").mockReturnValue("Android");
  for (const keyCode of [229, 13]) {
    const enter = new KeyboardEvent("keydown", { key: "Enter", keyCode, isComposing: true, bubbles: true });
    field.element().dispatchEvent(enter);
  }
  expect(calls.splice(1)).toEqual(["tea"]);
  isAndroid.mockRestore();
  box.current?.focus();
  await userEvent.keyboard("milk{Enter}{Escape}");
  expect(calls).toEqual(["tea", "milk", "exit"]);
  await expect.element(field).toHaveValue("");
});

test("an input dialog shows a refusal until the next word, which replaces the refused one", async () => {
  renderPage(
    <InputDialog
      open
      title="Password"
      onOK={(value) => Promise.reject(new Error(`not ${value}`))}
      onCancel={() => {}}
    />,
  );
  await userEvent.type(page.getByRole("textbox"), "abc{Enter}");
  await expect.element(page.getByText("not abc")).toBeVisible();
  await userEvent.keyboard("d");
  await expect.element(page.getByText("not abc")).not.toBeInTheDocument();
  await expect.element(page.getByRole("textbox")).toHaveValue("d");
});

test("the buttons of a confirm input stay after a failure and go after a success", async () => {
  const onConfirm = vi.fn<() => Promise<void>>().mockRejectedValueOnce(new Error("offline")).mockResolvedValue();
  renderPage(<ConfirmInput value="Ann" onConfirm={onConfirm} />);
  const confirm = page.getByRole("button", { name: "Confirm" });
  await page.getByRole("textbox").click();
  await confirm.click();
  await confirm.click();
  await expect.element(confirm).not.toBeInTheDocument();
  expect(onConfirm).toHaveBeenCalledTimes(2);
});

test("chips that need more than a line unfold", async () => {
  const data = range(12).map((index) => ({ key: `${index}`, title: `Category ${index}` }));
  renderPage(
    <div style={{ width: 360 }}>
      <SearchChipBar data={data} onClickChip={() => {}} onSearch={() => {}} />
    </div>,
  );
  await expect.element(page.getByText("Category 11")).not.toBeInViewport();
  await page.getByRole("button", { name: "Show all" }).click();
  await expect.element(page.getByText("Category 11")).toBeInViewport();
});

test("a category is shown whole once the search for it was deleted", async () => {
  const calls: string[] = [];
  const record = (call: string) => void calls.push(call);
  const data = [{ key: "own", title: "My Template" }];
  renderPage(
    <SearchChipBar
      data={data}
      onClickChip={(chip) => record(chip.key)}
      onSearch={record}
      onExitSearch={() => record("exit")}
    />,
  );
  await userEvent.type(page.getByRole("searchbox"), "tea{Enter}{Backspace}{Backspace}{Backspace}");
  await page.getByText("My Template").click();
  expect(calls).toEqual(["tea", "exit", "own"]);
});

test("a select without options says so", async () => {
  renderPage(<OrvSelect value="" selectList={[]} renderMenuItem={() => <MenuItem />} />);
  await page.getByRole("combobox").click();
  await expect.element(page.getByText("Not Found Result")).toBeVisible();
});

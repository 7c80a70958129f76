import { useState } from "react";
import { flushSync } from "react-dom";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { renderPage } from "../testing/renderPage.tsx";
import { EditorFindDialog } from "./EditorFindDialog.tsx";

test.each([false, true])("the bar hands its texts on and keeps them; replacing disabled: %s", async (disabled) => {
  const host = { onFindInput: vi.fn(), onFind: vi.fn(), onReplace: vi.fn(), onReplaceAll: vi.fn(), onClose: vi.fn() };
  let leave = () => {};
  const Host = () => {
    const [active, setActive] = useState(true);
    leave = () => flushSync(() => setActive(false));
    return (
      <div>
        <input aria-label="note" />
        <EditorFindDialog active={active} {...host} disabledReplace={disabled} />
      </div>
    );
  };
  renderPage(<Host />);
  await page.getByLabelText("note").click();
  await userEvent.keyboard("{ControlOrMeta>}f{/ControlOrMeta}ab{Enter}");
  expect(host.onFindInput.mock.calls).toEqual([["a"], ["ab"]]);
  expect(host.onFind.mock.calls).toEqual([["ab"]]);

  await userEvent.keyboard("{ControlOrMeta>}h{/ControlOrMeta}");
  if (disabled) await page.getByRole("button", { expanded: false }).click();
  await page.getByRole("textbox", { name: "Find" }).click();
  await userEvent.keyboard("{Tab}c{Enter}");
  expect(host.onReplace.mock.calls).toEqual(disabled ? [] : [["ab", "c"]]);
  expect(page.getByRole("button", { name: "Replace All" }).element().matches(":disabled")).toBe(disabled);

  // It drops an input method's word.
  const escape = new KeyboardEvent("keydown", { key: "Escape", isComposing: true, bubbles: true });
  page.getByPlaceholder("Replace as").element().dispatchEvent(escape);
  await page.getByRole("button", { name: "Close" }).click();
  expect(host.onClose).toHaveBeenCalledOnce();
  await userEvent.keyboard("{ControlOrMeta>}f{/ControlOrMeta}");
  await expect.element(page.getByRole("textbox", { name: "Find" })).toHaveValue("ab");

  // Another tab comes up.
  leave();
  expect(page.getByRole("search", { includeHidden: true }).element().checkVisibility()).toBe(false);
  expect(host.onClose).toHaveBeenCalledTimes(2);
});

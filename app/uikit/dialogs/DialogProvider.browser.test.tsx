import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { renderPage } from "../../testing/renderPage.tsx";
import { useConfirmDialog } from "./useConfirmDialog.ts";

function DeleteButton({ onDelete }: { onDelete: () => void }) {
  const confirm = useConfirmDialog();
  const onConfirmation = () => {
    confirm.setLoading(true);
    onDelete();
  };
  const question = { titleId: "noteList.deleteConfirmTitle", dangerousConfirm: true, onConfirmation } as const;
  return <button onClick={() => confirm.show(question)}>Open</button>;
}

test("a confirmation runs once while it is loading, and is ready again after Escape", async () => {
  const onDelete = vi.fn();
  renderPage(<DeleteButton onDelete={onDelete} />);
  const confirmButton = page.getByRole("button", { name: "Confirm" });

  await page.getByText("Open").click();
  await expect.element(confirmButton).toHaveFocus();
  await confirmButton.dblClick();
  await userEvent.keyboard("{Enter}");
  expect(onDelete).toHaveBeenCalledTimes(1);
  // The spinner stands over the label, also under the pointer.
  await expect.element(confirmButton).toHaveStyle({ color: "rgba(0, 0, 0, 0)" });

  await userEvent.keyboard("{Escape}");
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
  await page.getByText("Open").click();
  await confirmButton.click();
  expect(onDelete).toHaveBeenCalledTimes(2);
});

test("a key that is held down from before the question doesn't answer it", async () => {
  const onDelete = vi.fn();
  renderPage(<DeleteButton onDelete={onDelete} />);
  await userEvent.tab();
  await expect.element(page.getByText("Open")).toHaveFocus();
  await userEvent.keyboard("{Enter>9/}");
  await expect.element(page.getByRole("button", { name: "Confirm" })).toHaveFocus();
  expect(onDelete).not.toHaveBeenCalled();
  await userEvent.keyboard("{Enter}");
  expect(onDelete).toHaveBeenCalledOnce();
});

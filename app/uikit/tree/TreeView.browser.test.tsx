import { range } from "es-toolkit";
import { useState } from "react";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { renderPage } from "../../testing/renderPage.tsx";
import type { TreeItem } from "./treeRows.ts";
import { TreeView } from "./TreeView.tsx";

const leaf = (label: string): TreeItem => ({ id: label, label });
const items = [
  { ...leaf("parent"), children: [leaf("child")] },
  leaf("pp"),
  ...range(5000).map((index) => leaf(`tag ${index}`)),
];
const row = (name: string) => page.getByRole("treeitem", { name, exact: true });

/** A right click renames. */
function Tree({ onRename = async () => {} }: { onRename?: (name: string) => Promise<void> }) {
  const [selectedId, setSelectedId] = useState<string>();
  const [expandedIds, setExpandedIds] = useState<string[]>([]);
  const [editing, setEditing] = useState(false);
  const verify = (name: string) => (name === "taken" ? "exists" : "");
  return (
    <div data-testid="scroller" style={{ height: 300, overflow: "auto" }}>
      <TreeView
        label="tree"
        items={items}
        selectedId={selectedId}
        onSelect={({ id }) => setSelectedId(id)}
        expandedIds={expandedIds}
        onExpand={setExpandedIds}
        onContextMenu={() => setEditing(true)}
        edit={editing ? { id: "parent", verify, onSubmit: onRename, onClose: () => setEditing(false) } : undefined}
      />
    </div>
  );
}

test("only rows near the view are drawn, and the keys and the scrollbar reach all", async () => {
  renderPage(<Tree />);
  await row("tag 0").click();
  await userEvent.keyboard("{End}{ArrowUp}{Enter}");
  await expect.element(row("tag 4998")).toHaveFocus();
  await expect.element(row("tag 4995")).toBeInViewport();

  page.getByTestId("scroller").element().scrollTop = 2000 * 32;
  await expect.element(row("tag 2002")).toBeInViewport();
  expect(page.getByRole("treeitem").elements().length).toBeLessThan(60);
  await userEvent.keyboard("p");
  await expect.element(row("parent")).toHaveFocus();
});

test.each([
  { what: "a name", keys: "tag 12", name: "tag 12" },
  { what: "a name of one letter", keys: "pp", name: "pp" },
  { what: "one letter again and again", keys: "ttt", name: "tag 2" },
  { what: "one more letter after an arrow key", keys: "t{ArrowDown}p", name: "parent" },
])("who types $what comes to the row, and selects none on the way", async ({ keys, name }) => {
  renderPage(<Tree />);
  await row("parent").click();
  await userEvent.keyboard(keys);
  await expect.element(row(name)).toHaveFocus();
  await expect.element(row("parent")).toHaveAttribute("aria-selected", "true");
  await userEvent.keyboard(" ");
  await expect.element(row(name)).toHaveAttribute("aria-selected", "true");
});

test("the arrow opens without selecting, and a row that closes over the selection takes it", async () => {
  renderPage(<Tree />);
  await row("parent").click({ position: { x: 28, y: 16 } });
  await expect.element(row("parent")).toHaveAttribute("aria-selected", "false");
  await row("child").click();
  await userEvent.keyboard("{ArrowLeft}{ArrowLeft}");
  await expect.element(row("parent")).toHaveAttribute("aria-selected", "true");
  await expect.element(row("child")).not.toBeInTheDocument();
});

test("a rename is submitted by Enter and by leaving, never by Escape, unchanged or refused", async () => {
  const onRename = vi.fn<(name: string) => Promise<void>>().mockResolvedValue();
  renderPage(<Tree onRename={onRename} />);
  const field = page.getByRole("textbox");
  for (const keys of ["a{Escape}", "b{Tab}", "{Enter}", "taken{Enter}", "c{Shift>}{Enter}{/Shift} d{Enter}"]) {
    await row("parent").click({ button: "right" });
    await expect.element(field).toHaveFocus();
    field.element().dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", isComposing: true, bubbles: true }));
    await userEvent.keyboard(keys);
    await expect.element(field).not.toBeInTheDocument();
  }
  expect(onRename.mock.calls).toEqual([["b"], ["c d"]]);

  // What could not be given stays in the field.
  onRename.mockRejectedValueOnce(new Error("busy"));
  await row("parent").click({ button: "right" });
  await expect.element(field).toHaveFocus();
  await userEvent.keyboard("e{Enter}");
  await expect.element(field).toHaveValue("e");
  await userEvent.type(field, "f{Enter}");
  await expect.element(field).not.toBeInTheDocument();
  expect(onRename).toHaveBeenLastCalledWith("ef");
});

test("a rename by the menu gives the keys back to the text in which somebody was writing", async () => {
  renderPage(
    <>
      <textarea aria-label="note" />
      <Tree />
    </>,
  );
  const note = page.getByLabelText("note");
  for (const key of ["{Enter}", "{Escape}"]) {
    await note.click();
    // Without the press, which the menu keeps from taking the focus.
    row("parent")
      .element()
      .dispatchEvent(new MouseEvent("contextmenu", { bubbles: true }));
    await expect.element(page.getByLabelText("Rename")).toHaveFocus();
    await userEvent.keyboard(`a${key}`);
    await expect.element(note).toHaveFocus();
  }
});

test("the root's plus button is reached by Tab and pressed by Enter", async () => {
  const onClick = vi.fn();
  const items = [{ ...leaf("root"), isRoot: true, children: [leaf("child")] }, leaf("other")];
  renderPage(
    <TreeView
      label="tree"
      items={items}
      selectedId={undefined}
      onSelect={() => {}}
      create={{ label: "New", onClick }}
    />,
  );
  // The pointer would show the button.
  await page.getByText("other").hover();
  await userEvent.keyboard("{Tab}{Tab}");
  await expect.element(page.getByLabelText("root").getByRole("button", { name: "New" })).toHaveFocus();
  await userEvent.keyboard("{Enter}");
  expect(onClick).toHaveBeenCalledTimes(1);
});

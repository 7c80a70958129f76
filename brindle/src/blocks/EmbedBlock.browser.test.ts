import { expect, test, vi } from "vitest";
import { openEditor } from "../../testing/openEditor.ts";
import { getAllBlockMenuItems } from "./blockRegistry.ts";
import { registerEmbed } from "./Embed.ts";
import type { EmbedClass } from "./EmbedClass.ts";

const card = {
  createElement: (_editor, _container, { hint }) => Object.assign(document.createElement("div"), { textContent: hint }),
  updateData: (_editor, element, { hint }) => element.replaceChildren(String(hint)),
  saveData: (_editor, element) => ({ hint: element.textContent }),
} satisfies EmbedClass;
const secret = { id: "_s", type: "embed", embedType: "secret", embedData: { hint: "<b>old</b>" } };

test("a host's plug-in draws, updates and guards its blocks, also after it is replaced", async () => {
  registerEmbed("secret", { ...card, getEmbedPermission: () => ({ deleteNotAllowed: true }) });
  const e = await openEditor([secret, "a"]);
  expect(e.block(0).textContent).toContain("<b>old</b>");
  e.editor.updateBlockData(e.block(0), { embedData: { hint: "new" } }, { partial: true, updateBlock: true });
  e.editor.deleteBlock(e.block(0), { localAction: true });
  expect([e.texts(), e.block(0).textContent]).toEqual([["<embed:secret>", "a"], "new"]);

  const deleteElement = vi.fn();
  registerEmbed("secret", { ...card, deleteElement });
  e.editor.deleteBlock(e.block(0), { localAction: true });
  expect([e.texts(), deleteElement.mock.calls.length]).toEqual([["a"], 1]);
});

test("a Markdown-only editor offers only the entries that Markdown can hold", async () => {
  const menuItems = [{ id: "rich" }, { id: "plain", supportMarkdown: true }];
  registerEmbed("secret", { ...card, getEmbedOptions: () => ({ menuItems }) });
  const { editor } = await openEditor(["a"], { markdownOnly: true });
  const ids = [...getAllBlockMenuItems(editor).keys()].map(({ id }) => id);
  expect([ids.includes("plain"), ids.includes("rich")]).toEqual([true, false]);
});

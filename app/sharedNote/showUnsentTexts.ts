import type { Editor, EditorOptions } from "../../brindle/index.ts";
import { findUnsent } from "./findUnsent.ts";

interface Texts {
  setAside: string;
  close: string;
}

/**
 * Shows above the note what its visitor wrote and it doesn't take any more. Here is nowhere to make a note of it, so it
 * stays until they close it.
 */
export async function showUnsentTexts(editor: Editor, owner: string, look: EditorOptions, texts: Texts): Promise<void> {
  const { createEditor, dropSetAsideDoc, getSetAsideDocs } = window.Brindle;
  const { auth } = editor;
  for (const text of await getSetAsideDocs(owner)) {
    const isOurs = text.from.appId === auth.appId && text.from.docId === auth.docId;
    if (!isOurs || document.getElementById(text.docId)) continue;
    const box = Object.assign(document.createElement("section"), { id: text.docId, className: "unsent" });
    const bar = Object.assign(document.createElement("div"), { role: "alert", className: "bar" });
    const close = Object.assign(document.createElement("button"), { textContent: texts.close });
    const host = document.createElement("div");
    bar.append(Object.assign(document.createElement("span"), { textContent: texts.setAside }), close);
    box.append(bar, host);
    document.getElementById("note")?.before(box);
    const options: EditorOptions = {
      ...look,
      readonly: true,
      hideBlockIcon: true,
      hideComments: true,
      initLocalData: findUnsent(text.data, editor.data()),
      callbacks: { onBuildResourceUrl: (_shown, name, fileName) => editor.buildResourceUrl(name, fileName) },
    };
    const shown = createEditor(host, options, auth);
    close.addEventListener("click", () => {
      shown.destroy();
      box.remove();
      void dropSetAsideDoc(text, owner);
    });
  }
}

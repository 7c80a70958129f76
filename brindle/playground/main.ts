// An editor with its document beside it, for work on the editor itself. `Brindle.getEditor(editor)` reaches it from
// the console; the address takes the form's fields, as in ?sample=Writing&theme=dark.
import { debounce } from "es-toolkit";
import { assert, createEmptyDocWithTitle, type DocData } from "../../commons/index.ts";
import "../index.ts";
import type { Editor, EditorOptions, ThemeMode } from "../index.ts";
import { createEveryTypeDoc, createLongDoc, createWritingDoc } from "../testing/sampleDocs.ts";
import { sampleCallbacks } from "../testing/sampleSuggestions.ts";

/** Of a longer note only the blocks around the caret are printed. */
const PRINTED_BLOCKS = 100;
const AUTH = { appId: "playground", docId: "sample", userId: "me", displayName: "Me", permission: "w", token: "" };
/**
 * The keys serve as option labels and as values of the sample field, so 20_000 appears as "20000
 * blocks". Each entry is a function, so a large document is built only when it is picked.
 */
const SAMPLES: Record<string, () => DocData> = {
  Writing: createWritingDoc,
  Empty: createEmptyDocWithTitle,
  "Every type": createEveryTypeDoc,
  ...Object.fromEntries([200, 1000, 5000, 20_000].map((count) => [`${count} blocks`, () => createLongDoc(count)])),
};

/**
 * The class is passed as a value because the type parameter is gone at run time. One instanceof
 * test then covers a missing element, for which querySelector gives null, and an element of the
 * wrong kind.
 */
function find<Found extends HTMLElement>(selector: string, type: new () => Found): Found {
  const element = document.querySelector(selector);
  assert(element instanceof type, `no ${selector}`);
  return element;
}

const field = (name: string) => find(`[name="${name}"]`, HTMLSelectElement);
const readonly = find('[name="readonly"]', HTMLInputElement);

const printDocument = debounce((editor: Editor) => {
  // The debounced call runs 300 ms after the last event, so the state is tested here and not when
  // the event came.
  if (!editor.loaded) return;
  const data = editor.data();
  // With the caret at block 500 of 1000, blocks 450 to 549 are printed. At block 980 the start is
  // capped at 900 so that the window stays full, and in a note of 30 blocks the negative start is
  // raised to 0.
  const around = editor.getCurrentBlockIndex() - PRINTED_BLOCKS / 2;
  const first = Math.max(0, Math.min(around, data.blocks.length - PRINTED_BLOCKS));
  const blocks = data.blocks.slice(first, first + PRINTED_BLOCKS);
  find("#json", HTMLElement).textContent = JSON.stringify({ ...data, blocks }, null, 2);
}, 300);

async function open(data: DocData): Promise<Editor> {
  const themeMode = field("theme").value as ThemeMode;
  document.documentElement.style.colorScheme = themeMode === "auto" ? "light dark" : themeMode;
  const options: EditorOptions = {
    initLocalData: data,
    titleInEditor: data.blocks[0]?.heading === 1,
    titlePlaceholder: "Title",
    contentPlaceholder: "Start writing",
    placeholder: "Start writing",
    themeMode,
    lang: field("lang").value,
    readonly: readonly.checked,
    quickInsertMenuTrigger: { "/": true, "+": true, "、": true },
    callbacks: {
      ...sampleCallbacks,
      onLoad: printDocument,
      onStatusChanged: printDocument,
      onError: (_, error) => console.error(error),
    },
  };
  const startedAt = performance.now();
  const editor = await window.Brindle.createEditorPromise(find("#editor", HTMLElement), options, AUTH);
  editor.focus();
  const tookMs = Math.round(performance.now() - startedAt);
  find("output", HTMLElement).textContent = `${data.blocks.length} blocks, opened in ${tookMs} ms`;
  return editor;
}

/**
 * The field is read at each call. A select without a chosen option matches no key, which leads to
 * the writing sample.
 */
const createSample = () => (SAMPLES[field("sample").value] ?? createWritingDoc)();

// The options must exist before the address is applied, since a select cannot take a value that
// none of its options has.
field("sample").append(...Object.keys(SAMPLES).map((name) => new Option(name)));
for (const [name, value] of new URLSearchParams(location.search)) field(name).value = value;

let opening = open(createSample());
find("form", HTMLElement).addEventListener("change", ({ target }) => {
  // Each change waits for the opening before it, so two quick changes never build two editors at
  // once. Only a change of the sample starts from a fresh document; any other field reopens the
  // text as it stands at that moment.
  opening = opening.then((editor) => open(target === field("sample") ? createSample() : editor.data()));
});

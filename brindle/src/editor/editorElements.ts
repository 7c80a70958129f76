// The elements around the blocks. `getEditor` climbs from the root container to the root element and takes its parent.
import { isIos } from "../../../base/index.ts";
import { createContainer } from "../blocks/container/Container.ts";
import { layOutInStretches } from "../blocks/container/navigation.ts";
import { EDITOR_CLASS } from "../interface/EDITOR_CLASS.ts";
import { isSafari } from "../utils/browser.ts";
import { clientType } from "../utils/client.ts";
import { createElement } from "../utils/dom.ts";
import type { Editor } from "./Editor.ts";
import type { EditorOptions } from "./EditorOptions.ts";

/** Replaces what the host element held. `options` are the host's own, without defaults. */
export function createRootElement(host: HTMLElement, options: EditorOptions): HTMLElement {
  const root = options.defaultRootElement ?? document.createElement("div");
  const isMobile = options.isMobile || clientType.isMobile;
  const classes = {
    [EDITOR_CLASS.EDITOR_MAIN]: true,
    [EDITOR_CLASS.HIDE_LINE_NUMBER]: !options.lineNumber || options.isMobile,
    "hide-block-menu": options.hideBlockMenu,
    safari: isSafari(),
    ios: isIos(),
    mac: clientType.isMac,
    mobile: isMobile,
    "custom-table-scrollbar": !isMobile,
    markdown: options.markdownOnly,
    "list-bullet-click-disabled": options.disableListBulletClick,
    "block-icon": !options.hideBlockIcon,
  };
  for (const [name, on] of Object.entries(classes)) root.classList.toggle(name, Boolean(on));
  if (clientType.isAndroid) document.body.classList.add("android");
  host.replaceChildren(root);
  return root;
}

/** Hidden until it has blocks. */
export function createRootContainer(editor: Editor): HTMLElement {
  const { options } = editor;
  const frame = options.defaultRootContainerExtendElement ?? createElement("div", [EDITOR_CLASS.ROOT_CONTAINER_EXTEND]);
  editor.rootElement.append(frame);
  const container = createContainer(editor, frame, true, null);
  container.style.display = "none";
  container.spellcheck = false;
  // An export shows all blocks.
  if (!options.disableLazyLoading) layOutInStretches(container);
  container.classList.toggle("editor-with-title", Boolean(options.titleInEditor));
  if (!options.disableRootContainerCustom) createElement("div", [EDITOR_CLASS.ROOT_CONTAINER_CUSTOM], frame);
  return container;
}

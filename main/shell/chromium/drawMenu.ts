import styles from "./drawnMenu.css?inline";
import type { DrawnItem } from "./pageProtocol.ts";

/** One open list, and the row that it belongs to. */
interface Level {
  list: HTMLElement;
  opener?: HTMLElement;
}

function createRow({ label, accelerator, enabled, submenu }: DrawnItem): HTMLButtonElement {
  const row = Object.assign(document.createElement("button"), { role: "menuitem", disabled: !enabled });
  const hint = Object.assign(document.createElement("span"), {
    textContent: submenu ? "›" : accelerator,
    ariaHidden: "true",
  });
  row.append(label ?? "", hint);
  if (submenu) row.ariaHasPopup = "menu";
  return row;
}

/** Chromium has no menus that a program could fill, so the page draws them: a modal layer that the page's styles don't reach. */
export function drawMenu(menu: { items: DrawnItem[]; x: number; y: number }, choose: (id: number) => void): void {
  const host = document.body.appendChild(document.createElement("div"));
  const root = host.attachShadow({ mode: "open" });
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(styles);
  root.adoptedStyleSheets = [sheet];
  const layer = root.appendChild(document.createElement("dialog"));
  layer.classList.toggle("dark", getComputedStyle(document.documentElement).colorScheme === "dark");
  const levels: Level[] = [];
  const focused = document.activeElement;

  const closeFrom = (depth: number) => {
    for (const { list, opener } of levels.splice(depth)) {
      list.remove();
      opener?.removeAttribute("aria-expanded");
    }
  };

  const step = (direction: 1 | -1) => {
    const rows = [...(levels.at(-1)?.list.querySelectorAll<HTMLElement>("button:enabled") ?? [])];
    const index = rows.findIndex((row) => row === root.activeElement);
    rows.at(index < 0 && direction < 0 ? -1 : (index + direction) % rows.length)?.focus();
  };

  const openList = (items: DrawnItem[], x: number, y: number, opener?: HTMLElement) => {
    const list = layer.appendChild(Object.assign(document.createElement("div"), { role: "menu", tabIndex: -1 }));
    const depth = levels.push({ list, opener });
    for (const item of items) {
      if (item.label === undefined) {
        list.append(document.createElement("hr"));
        continue;
      }
      const row = list.appendChild(createRow(item));
      const enter = () => {
        closeFrom(depth);
        row.focus();
        if (!item.submenu) return;
        row.ariaExpanded = "true";
        const { right, top } = row.getBoundingClientRect();
        openList(item.submenu, right, top - 5, row);
      };
      row.addEventListener("pointerenter", enter);
      row.addEventListener("click", () => {
        if (item.submenu) {
          enter();
          return step(1);
        }
        // Closing gives the focus back, and commands such as Paste act on it.
        layer.close();
        choose(item.id);
      });
    }
    list.style.left = `${Math.max(0, Math.min(x, innerWidth - list.offsetWidth))}px`;
    list.style.top = `${Math.max(0, Math.min(y, innerHeight - list.offsetHeight))}px`;
  };

  layer.addEventListener("keydown", (event) => {
    event.stopPropagation();
    const focused = root.activeElement;
    if (event.key === "ArrowDown") step(1);
    else if (event.key === "ArrowUp") step(-1);
    else if (event.key === "ArrowRight" && focused instanceof HTMLElement && focused.ariaHasPopup) focused.click();
    else if (event.key === "ArrowLeft" && levels.length > 1) {
      levels.at(-1)?.opener?.focus();
      closeFrom(levels.length - 1);
    }
  });
  layer.addEventListener("pointerdown", (event) => {
    if (event.target !== layer) return;
    event.preventDefault();
    layer.close();
  });
  layer.addEventListener("close", () => {
    host.remove();
    // The browser gives the focus back to all but frames.
    if (focused instanceof HTMLIFrameElement) focused.focus();
  });
  layer.showModal();
  openList(menu.items, menu.x, menu.y);
}

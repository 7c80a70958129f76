import { createElement } from "../../utils/dom.ts";

function drawing(width: number, height: number, shapes: string): string {
  const size = `width="${width}" height="${height}" viewBox="0 0 ${width} ${height}"`;
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" ${size} fill="none" stroke-linecap="round">${shapes}</svg>`;
  return `data:image/svg+xml,${encodeURIComponent(svg)}`;
}

export const CREATE_TEMPLATE_IMAGE_SRC = drawing(
  32,
  32,
  '<path d="M16 4v24M4 16h24" stroke="#448aff" stroke-width="3"/>',
);

export const CHOOSE_TEMPLATE_IMAGE_SRC = drawing(
  40,
  40,
  '<path d="M3 3h14v14H3zM23 3h14v14H23zM3 23h14v14H3zM23 23h14v14H23z" stroke="#448aff" stroke-width="2.5" stroke-linejoin="round"/>',
);

export const TEMPLATE_PLACEHOLDER = drawing(
  110,
  110,
  '<path d="M4 8h50M4 32h102M4 52h102M4 72h102M4 92h64" stroke="#cfd6e1" stroke-width="5"/>',
);

interface CardContent {
  name: string;
  classes: string[];
  src: string;
  /** Takes the place of a picture that doesn't load. */
  placeholderSrc?: string;
  hasTooltip?: boolean;
  onChoose: () => unknown;
}

export function createCard(content: CardContent): HTMLElement {
  const { name, placeholderSrc = TEMPLATE_PLACEHOLDER, onChoose } = content;
  const card = createElement("div", ["editor-template-card", ...content.classes]);
  card.role = "button";
  card.tabIndex = 0;
  card.addEventListener("click", onChoose);
  card.addEventListener("keydown", (event) => {
    if (event.key !== "Enter" && event.key !== " ") return;
    event.preventDefault();
    event.stopPropagation();
    onChoose();
  });

  const picture = document.createElement("img");
  picture.className = "editor-template-thumb";
  picture.alt = "";
  picture.draggable = false;
  picture.style.visibility = "hidden";
  picture.addEventListener("load", () => (picture.style.visibility = ""));
  picture.addEventListener("error", () => (picture.src = placeholderSrc), { once: true });
  picture.src = content.src;
  createElement("div", ["editor-template-thumb-container"], card).append(picture);

  const label = createElement("span", [], createElement("div", ["editor-template-name"], card));
  label.textContent = name;
  if (content.hasTooltip) label.title = name;
  return card;
}

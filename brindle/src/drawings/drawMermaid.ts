import type { Mermaid, MermaidConfig } from "mermaid";
import { DRAWING_FONT, type DrawingTheme } from "./drawingRequests.ts";

const SETTINGS: MermaidConfig = { securityLevel: "strict", fontFamily: DRAWING_FONT };

/** Where the renderer's own are hard to tell apart, or hide the text over them. All are of plans. */
const COLORS: Record<DrawingTheme, object> = {
  default: {
    taskBkgColor: "#c9cbf5",
    activeTaskBkgColor: "#f0f1fe",
    activeTaskBorderColor: "#6a6fdc",
    critTextColor: "#ffffff",
  },
  dark: { excludeBkgColor: "#444444" },
};
/** A source may choose its theme. */
const OWN_THEME = /(?:^\s*theme|["']theme["'])\s*:\s*["']?([\w-]+)/m;

/** Their fonts aren't here, so the names would show, and be too small to read. */
const ICONS = /^[ \t]*::icon\(.*\)/gm;
/** Until 2022 a history began with settings, and its first branch was "master". */
const HISTORY_SETTINGS = /(?<=^\s*gitGraph:\s*)options\s*\{[^}]*\}\s*end\b/m;

function addPaper(holder: HTMLElement, color: string): void {
  const svg = holder.querySelector("svg");
  const paper = document.createElementNS("http://www.w3.org/2000/svg", "rect");
  const { x = 0, y = 0, width = 0, height = 0 } = svg?.viewBox.baseVal ?? {};
  for (const [name, value] of Object.entries({ x, y, width, height })) paper.setAttribute(name, String(value));
  paper.style.fill = color;
  svg?.prepend(paper);
}

/** @throws What is wrong with the source. */
export async function drawMermaid(
  mermaid: Mermaid,
  code: string,
  theme: DrawingTheme,
  holder: HTMLElement,
): Promise<void> {
  const [, ownTheme] = OWN_THEME.exec(code) ?? [];
  const isOnMaster = code.includes("checkout master") && !code.includes("branch master");
  mermaid.initialize({
    ...SETTINGS,
    theme,
    themeVariables: ownTheme ? {} : COLORS[theme],
    gitGraph: { mainBranchName: isOnMaster ? "master" : "main" },
  });
  const source = code.replace(ICONS, "").replace(HISTORY_SETTINGS, "");
  // The frame is as wide as a note.
  const { svg } = await mermaid.render("diagram", source, { availableWidth: holder.clientWidth });
  holder.innerHTML = svg;
  // Its lines could be as dark, or as light, as the note is.
  if (ownTheme) addPaper(holder, ownTheme.includes("dark") ? "#333333" : "#ffffff");
}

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
const CHOOSES_THEME = /^\s*theme:|["']theme["']/m;

/** Their fonts aren't here, so the names would show, and be too small to read. */
const ICONS = /^[ \t]*::icon\(.*\)/gm;
/** Until 2022 a history began with settings, and its first branch was "master". */
const HISTORY_SETTINGS = /(?<=^\s*gitGraph:\s*)options\s*\{[^}]*\}\s*end\b/m;

/** @throws What is wrong with the source. */
export async function drawMermaid(
  mermaid: Mermaid,
  code: string,
  theme: DrawingTheme,
  holder: HTMLElement,
): Promise<void> {
  const isOnMaster = code.includes("checkout master") && !code.includes("branch master");
  mermaid.initialize({
    ...SETTINGS,
    theme,
    themeVariables: CHOOSES_THEME.test(code) ? {} : COLORS[theme],
    gitGraph: { mainBranchName: isOnMaster ? "master" : "main" },
  });
  const source = code.replace(ICONS, "").replace(HISTORY_SETTINGS, "");
  // The frame is as wide as a note.
  const { svg } = await mermaid.render("diagram", source, { availableWidth: holder.clientWidth });
  holder.innerHTML = svg;
}

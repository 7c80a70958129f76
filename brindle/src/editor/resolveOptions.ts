import { i18n } from "../locale/i18n.ts";
import { clientType } from "../utils/client.ts";
import { getIcon } from "../utils/icons.ts";
import type { EditorOptions, ResolvedOptions, ThemeMode, WebPageSite } from "./EditorOptions.ts";

/** By a user's colour index: the caret, then the selection. */
const USER_COLORS = [
  ["#28D17B", "#C6F6DE"],
  ["#00B8D9", "#BDF1FB"],
  ["#006EFF", "#C6DDFF"],
  ["#C075FF", "#EDD6FF"],
  ["#FB419D", "#FFAFD8"],
  ["#FF403C", "#FFC0C0"],
  ["#FF991F", "#FFDDAD"],
  ["#FFC400", "#FFF1B3"],
  ["#96CE54", "#E0F1CC"],
  ["#028760", "#B4DBD0"],
  ["#002DCC", "#CEDAED"],
  ["#7759EE", "#D9D4F8"],
  ["#8C436A", "#D2A9C4"],
  ["#B36D61", "#E0C6C6"],
  ["#BFA46F", "#ECE0C9"],
  ["#C5C56A", "#EEEED3"],
] as const;

const WEB_PAGE_TYPES = ["bilibili", "youku", "figma", "modao", "qqvideo"] as const;

function getDefaultWebPages(ignored: string[] = []): WebPageSite[] {
  return WEB_PAGE_TYPES.filter((type) => !ignored.includes(type)).map((type) => ({
    name: type === "figma" ? "Figma" : i18n.webpage[type],
    type,
    helpLink: "",
    helpHtml: i18n.webpage[`${type}Help`],
    icon: getIcon(`${type}Icon`),
  }));
}

/** Reads texts and icons, so the host's own must be in their tables by now. */
export function resolveOptions(given: EditorOptions): ResolvedOptions {
  return {
    ...given,
    tableExtendBoundary: given.tableExtendBoundary ?? { enable: true },
    isMobile: given.isMobile || clientType.isMobile,
    disableMarker: true,
    colors: given.colors ?? USER_COLORS.map(([caret]) => caret),
    selectionColors: given.selectionColors ?? USER_COLORS.map(([, selection]) => selection),
    allowedWebPages: given.allowedWebPages ?? getDefaultWebPages(given.ignoreWebPages),
  };
}

export function resolveThemeMode({ themeMode, allowDarkMode }: EditorOptions): ThemeMode {
  if (themeMode || allowDarkMode === undefined) return themeMode ?? "auto";
  console.warn("options.allowDarkMode will be removed, use options.themeMode");
  return allowDarkMode ? "auto" : "light";
}

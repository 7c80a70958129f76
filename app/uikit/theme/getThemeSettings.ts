import type { ThemeOptions } from "@mui/material/styles";
import { componentOverrides } from "./componentOverrides.ts";
import { backgroundColors, borderColors, textColors } from "./interfaceColors.ts";
import type { EditorConfig } from "./overwriteEditorConfig.ts";

export type ColorThemeName = "lightWhite" | "yellow" | "green" | "black";
export type ThemeName = "default" | ColorThemeName;

/** What the default theme adds to the component library's theme; every styled view reads these. */
interface InterfaceTheme {
  name: ThemeName;
  color: ReturnType<typeof textColors>;
  backgroundColor: ReturnType<typeof backgroundColors>;
  borderColor: ReturnType<typeof borderColors>;
  boxShadowColor: { modal: string };
  /** Pixels, for the sidebar and the comments beside a note. */
  editor: { commentMiniWidth: number; rightSidebarWidth: number; rightSidebarRight: number; rightPaneRight: number };
  isMobile: boolean;
}

/** A colour theme only colours an exported note; its tables replace those of the interface whole. */
interface ColorTheme {
  name: ColorThemeName;
  color: { exportPowerBy: string };
  backgroundColor: { exportPhotoContainer: string; exportPhotoComponent: string };
  borderColor: Record<string, never>;
  boxShadowColor: Record<string, never>;
  editor: EditorConfig;
}

type LibraryOptions = Pick<ThemeOptions, "palette" | "typography" | "components" | "unstable_strictMode">;
type DefaultThemeSettings = LibraryOptions & InterfaceTheme;
export type ColorThemeSettings = LibraryOptions & ColorTheme & { isMobile: boolean };
export type ThemeSettings = DefaultThemeSettings | ColorThemeSettings;

declare module "@mui/material/styles" {
  interface Theme extends InterfaceTheme {}
  interface ThemeOptions extends Partial<InterfaceTheme> {}
}

const fontFamily =
  '"Open Sans", "PingFang SC", "Microsoft Yahei", Menlo, "Ubuntu Mono", Consolas, "Courier New", ' +
  '"Hiragino Sans GB", "WenQuanYi Micro Hei", sans-serif';

const colorThemes = {
  lightWhite: {
    footer: "#B2BCCD",
    page: "#F0F2F4",
    card: "#ffffff",
    text: "#505F79",
    code: "#f7f6f3",
    table: "#ffffff",
    border: "#b9bfc8",
  },
  yellow: {
    footer: "#B09454",
    page: "#E8E5CD",
    card: "#FCF7EA",
    text: "#61522B",
    code: "#f7f6f3",
    table: "#ffffff",
    border: "#b9bfc8",
  },
  green: {
    footer: "#82B054",
    page: "#D9E8CD",
    card: "#F3FCEA",
    text: "#43612B",
    code: "#f7f6f3",
    table: "#ffffff",
    border: "#b9bfc8",
  },
  black: {
    footer: "#969696",
    page: "#121212",
    card: "#333333",
    text: "#d8d8d8",
    code: "#272822",
    table: "#2a2a2a",
    border: "#bfbfbf",
  },
};

function isColorThemeName(name: string): name is ColorThemeName {
  return Object.hasOwn(colorThemes, name);
}

function defaultTheme(dark: boolean): DefaultThemeSettings {
  return {
    name: "default",
    palette: {
      mode: dark ? "dark" : "light",
      primary: { main: "#448AFF" },
      secondary: { main: "#E02D55" },
      text: { disabled: textColors(dark).placeholder },
    },
    typography: { fontFamily, button: { textTransform: "none" } },
    components: componentOverrides(dark),
    unstable_strictMode: true,
    color: textColors(dark),
    backgroundColor: backgroundColors(dark),
    borderColor: borderColors(dark),
    boxShadowColor: { modal: "rgba(0, 0, 0, 0.15)" },
    editor: { commentMiniWidth: 32, rightSidebarWidth: 40, rightSidebarRight: 8, rightPaneRight: 80 },
    isMobile: window.orvApp.isMobile,
  };
}

function colorTheme(name: ColorThemeName): ColorTheme {
  const { footer, page, card, text, code, table, border } = colorThemes[name];
  return {
    name,
    color: { exportPowerBy: footer },
    backgroundColor: { exportPhotoContainer: page, exportPhotoComponent: card },
    borderColor: {},
    boxShadowColor: {},
    editor: {
      editorBackgroundColor: `${card} !important`,
      editorColor: `${text} !important`,
      editorCodeBgColor: `${code} !important`,
      editorTableBgColor: `${table} !important`,
      editorBorderColor: `${border} !important`,
    },
  };
}

/** A fresh record on every call. An unknown name gives the default theme. */
export function getThemeSettings(name: "default", dark: boolean): DefaultThemeSettings;
export function getThemeSettings(name: ColorThemeName, dark: boolean): ColorThemeSettings;
export function getThemeSettings(name: string, dark: boolean): ThemeSettings;
export function getThemeSettings(name: string, dark: boolean): ThemeSettings {
  return isColorThemeName(name) ? { ...defaultTheme(dark), ...colorTheme(name) } : defaultTheme(dark);
}

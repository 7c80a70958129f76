import { createTheme, type Theme, ThemeProvider } from "@mui/material/styles";
import useMediaQuery from "@mui/material/useMediaQuery";
import { observer } from "mobx-react-lite";
import { type ReactNode, useLayoutEffect, useMemo } from "react";
import { useAppStore } from "../../store/useAppStore.ts";
import { getThemeSettings, type ThemeName } from "../../uikit/theme/getThemeSettings.ts";
import { overwriteEditorConfig } from "../../uikit/theme/overwriteEditorConfig.ts";
import "../../uikit/theme/window.css";

/** Keeps the library's dialogs and menus above the editor's own popups. */
const LAYER_RAISE = 2000;

/** A colour theme has no interface colours, so the views keep those of the default theme under it. */
function buildTheme(name: ThemeName, dark: boolean): Theme {
  const theme = createTheme({ ...getThemeSettings("default", dark), name });
  const raised = Object.entries(theme.zIndex).map(([layer, index]: [string, number]) => [layer, index + LAYER_RAISE]);
  return { ...theme, zIndex: { ...theme.zIndex, ...Object.fromEntries(raised) } };
}

function isDark(forced: string | null, setting: string, systemDark: boolean): boolean {
  if (forced) return forced === "1" || forced === "true";
  return setting === "dark" || (setting !== "light" && systemDark);
}

interface AppThemeProviderProps {
  themeName?: string;
  children: ReactNode;
}

/** Decides between light and dark (address, then the user's setting, then the system) and themes the page. */
export const AppThemeProvider = observer(function AppThemeProvider({ themeName, children }: AppThemeProviderProps) {
  const { theme: setting, editorStyle } = useAppStore().display;
  const systemDark = useMediaQuery("(prefers-color-scheme: dark)", { noSsr: true });
  const query = new URLSearchParams(location.search);
  const dark = isDark(query.get("dark"), setting, systemDark);
  const name = query.get("theme") || themeName || "default";
  const settings = useMemo(() => getThemeSettings(name, dark), [name, dark]);
  const theme = useMemo(() => buildTheme(settings.name, dark), [settings, dark]);

  useLayoutEffect(() => {
    document.documentElement.style.colorScheme = dark ? "dark" : "light";
    Object.assign(document.body.style, {
      backgroundColor: dark ? "#101115" : "white",
      color: dark ? "white" : "#333333",
      fontFamily: theme.typography.fontFamily,
    });
  }, [dark, theme]);

  useLayoutEffect(() => {
    const { paragraphSpacing, editorWidth, textFontSize: fontSize, textIndent } = editorStyle;
    overwriteEditorConfig({ ...settings.editor, paragraphSpacing, editorWidth, fontSize, textIndent }, "editor-config");
  }, [settings, editorStyle]);

  return <ThemeProvider theme={theme}>{children}</ThemeProvider>;
});

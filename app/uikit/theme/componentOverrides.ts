import type { Components } from "@mui/material/styles";
import { formatText } from "../../texts/intl.ts";
import { textColors } from "./interfaceColors.ts";

/** The shadow of everything that floats: menus, lists, tooltips. */
export const floatingShadow = "0px 3px 20px rgba(0, 0, 0, 0.15)";

/** Our defaults for the component library's own components. */
export function componentOverrides(dark: boolean): Components {
  const text = dark ? "#F0F0F0" : "#07142A";
  const scrollbar = {
    "&::-webkit-scrollbar": { width: 16 },
    "&::-webkit-scrollbar-thumb": {
      backgroundColor: dark ? "rgba(255, 255, 255, 0.2)" : "rgba(7, 20, 42, 0.2)",
      border: `4px solid ${dark ? "#424242" : "#FFF"}`,
      borderRadius: 8,
    },
  };
  return {
    MuiCheckbox: {
      styleOverrides: {
        root: {
          padding: 0,
          color: "#B2BCCD",
          transition: "all 0.3s",
          "&.Mui-checked, &:hover": { color: text, backgroundColor: "transparent" },
        },
      },
    },
    MuiIconButton: {
      styleOverrides: { root: { padding: 4, borderRadius: 4, "& .MuiTouchRipple-child": { borderRadius: 4 } } },
    },
    MuiInputBase: {
      styleOverrides: { input: { "&::placeholder": { color: textColors(dark).placeholder, opacity: 1 } } },
    },
    MuiMenu: {
      // An open menu hides the rest of the page from screen readers, so it has to be a landmark itself.
      defaultProps: { slotProps: { paper: { role: "region", "aria-label": formatText("common.menu") } } },
      styleOverrides: { paper: { boxShadow: floatingShadow, borderRadius: 10 } },
    },
    MuiMenuItem: {
      styleOverrides: {
        root: {
          color: text,
          fontSize: 14,
          borderRadius: 6,
          margin: "0 8px",
          "&:hover": { backgroundColor: dark ? "rgba(150, 150, 150, 0.2)" : "#EEF3F8" },
        },
      },
    },
    // The primary colour is too faint for small text.
    MuiTab: { styleOverrides: { root: { "&.Mui-selected": { color: textColors(dark).primaryActive } } } },
    MuiTableHead: { styleOverrides: { root: { borderBottom: "1px solid rgba(224, 224, 224, 1)" } } },
    MuiTableCell: {
      styleOverrides: { root: { padding: 8, borderBottom: "none" }, head: { color: text }, body: { color: text } },
    },
    MuiPaper: {
      styleOverrides: { root: { backgroundColor: dark ? "#424242" : "#FFF", backgroundImage: "none", ...scrollbar } },
    },
    MuiDialog: {
      styleOverrides: { backdrop: { backgroundColor: dark ? "rgba(0, 0, 0, 0.55)" : "rgba(7, 20, 42, 0.35)" } },
    },
    MuiDialogContent: { styleOverrides: { root: scrollbar } },
  };
}

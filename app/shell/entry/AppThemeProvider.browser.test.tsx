import { useTheme } from "@mui/material/styles";
import { expect, onTestFinished, test } from "vitest";
import { page } from "vitest/browser";
import { getAppStore } from "../../store/useAppStore.ts";
import { renderPage } from "../../testing/renderPage.tsx";
import { overwriteEditorConfig } from "../../uikit/theme/overwriteEditorConfig.ts";

function ThemeProbe() {
  const { color, zIndex } = useTheme();
  return <output>{`${color.baseText} ${zIndex.modal}`}</output>;
}

const variable = (name: string) => getComputedStyle(document.documentElement).getPropertyValue(name);

test("the theme and the editor's variables follow the settings; the layers are raised once", async () => {
  const { display } = getAppStore();
  onTestFinished(() => display.setTheme("auto"));
  renderPage(<ThemeProbe />);
  await expect.element(page.getByRole("status")).toHaveTextContent("#07142A 3300");

  display.setTheme("dark");
  display.setEditorStyle({ paragraphSpacing: 15 });
  await expect.element(page.getByRole("status")).toHaveTextContent("#F0F0F0 3300");
  expect(document.body.style.color).toBe("white");
  expect(variable("--editor-block-h3-margin-top")).toBe("18.75px");
  expect(variable("--editor-block-table-sub-block-margin-top")).toBe("5.00px");
  expect(document.querySelectorAll("#editor-config")).toHaveLength(1);
});

test("a bad editor configuration writes nothing", () => {
  expect(() => overwriteEditorConfig({ lineHeight: 1.7 })).toThrow("fontSize");
  expect(document.getElementById("editor-overwrite")).toBeNull();
  overwriteEditorConfig({ lineHeight: 1.7, fontSize: 15, textWidth: 75 });
  expect([variable("--text-line-height"), variable("--editor-container-padding")]).toEqual(["25px", "12.5%"]);
});

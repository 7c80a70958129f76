import type { Editor } from "../editor/Editor.ts";
import { t } from "../locale/i18n.ts";

export function getOfficeMenuText({ options }: Editor): string {
  return options.acceptAllOfficeFiles ? options.acceptOfficeFilesMenuText || t("blocks.file") : t("blocks.office");
}

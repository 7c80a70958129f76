import { mathjax2Svg } from "../../blocks/box/math/typesetting.ts";
import { toError } from "../../interface/errors.ts";
import { t } from "../../locale/i18n.ts";
import { getElementByClass } from "../../utils/dom.ts";
import { createSyntaxEmbed } from "./common-syntax-embed-block/createSyntaxEmbed.ts";

/** A formula on a line of its own. What is wrong with its TeX shows in its place. */
export const mathEmbed = createSyntaxEmbed({
  field: "mathjaxText",
  emptyTextId: "math.emptyTeX",
  helpUrl: "https://www.mathjax.org/",
  editorHeight: 100,
  trims: true,
  async draw({ editor, element, code, isCurrent }) {
    const content = await mathjax2Svg(editor, code.trim()).then(
      (svg) => ({ innerHTML: svg }),
      (error: unknown) => ({ textContent: toError(error).message || t("math.invalidTeX") }),
    );
    if (isCurrent()) Object.assign(getElementByClass(element, "editor-mathjax-svg"), content);
  },
});

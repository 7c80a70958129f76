import { registerEmbed } from "../../blocks/Embed.ts";
import type { EmbedClass } from "../../blocks/EmbedClass.ts";
import { EMBED_TYPE } from "../../interface/enums.ts";
import { t } from "../../locale/i18n.ts";
import { type CardKind, createCardEmbed } from "./createCardEmbed.ts";
import { horizontalRule } from "./horizontalRule.ts";

const MEDIA_FIELDS = ["fileName", "src"];

/** A kind whose title also stands for it in abstracts. */
function media(icon: string, getTitle: CardKind["getTitle"], detailFields = MEDIA_FIELDS): EmbedClass {
  return createCardEmbed({ icon, getTitle, detailFields, getAbstractWord: getTitle });
}

function card(icon: string, getTitle: CardKind["getTitle"], ...detailFields: string[]): EmbedClass {
  return createCardEmbed({ icon, getTitle, detailFields });
}

/** The order of registration is the order in which hosts and menus see the types. */
export function registerEmbeds(): void {
  registerEmbed(
    EMBED_TYPE.IMAGE,
    media("imageIcon", () => t("blocks.image")),
  );
  registerEmbed(
    EMBED_TYPE.AUDIO,
    media("audioIcon", () => t("blocks.audio")),
  );
  registerEmbed(
    EMBED_TYPE.VIDEO,
    media("videoIcon", () => t("blocks.video")),
  );
  registerEmbed(
    EMBED_TYPE.MERMAID,
    card("graphIcon", () => "Mermaid", "mermaidText"),
  );
  registerEmbed(
    EMBED_TYPE.PLANTUML,
    card("graphIcon", () => "PlantUML", "plantumlText"),
  );
  registerEmbed(
    EMBED_TYPE.FLOWCHART,
    card("graphIcon", () => t("blocks.flowchart"), "flowchartText"),
  );
  registerEmbed(EMBED_TYPE.HR, horizontalRule);
  registerEmbed(
    EMBED_TYPE.OFFICE,
    media("officeIcon", (editor) => t(editor.options.acceptAllOfficeFiles ? "blocks.file" : "blocks.office")),
  );
  registerEmbed(
    EMBED_TYPE.WEBPAGE,
    media("webIcon", () => t("blocks.webpage"), ["src"]),
  );
  registerEmbed(
    EMBED_TYPE.DRAWIO,
    media("graphIcon", () => t("blocks.uml"), []),
  );
  registerEmbed(
    EMBED_TYPE.CHARTJS,
    createCardEmbed({ icon: "graphIcon", getTitle: () => t("blocks.chart"), getAbstractWord: () => "Embed" }),
  );
  registerEmbed(
    EMBED_TYPE.TOC,
    card("unOrderListIcon", () => t("blocks.toc")),
  );
  registerEmbed(
    EMBED_TYPE.MATHJAX,
    card("mathIcon", () => t("quickInsert.math"), "mathjaxText"),
  );
  registerEmbed(
    EMBED_TYPE.SNAPSHOT,
    card("copyIcon", () => t("blocks.snapshot")),
  );
}

import { registerEmbed } from "../../blocks/Embed.ts";
import { EMBED_TYPE } from "../../interface/enums.ts";
import { horizontalRule } from "./horizontalRule.ts";
import { imageEmbed } from "./image/imageEmbed.ts";
import { AudioEmbed, VideoEmbed } from "./media/PlayerEmbed.ts";
import { OfficeEmbed } from "./office/OfficeEmbed.ts";
import { ChartEmbed } from "./ChartEmbed.ts";
import { DrawIoEmbed } from "./drawio/DrawIoEmbed.ts";
import { flowchartEmbed } from "./flowchart.ts";
import { mathEmbed } from "./math.ts";
import { mermaidEmbed } from "./mermaid.ts";
import { plantumlEmbed } from "./plantuml.ts";
import { snapshot } from "./snapshot.ts";
import { tableOfContents } from "./tableOfContents.ts";
import { WebPage } from "./webpage/WebPage.ts";

/** The order of registration is the order in which hosts and menus see the types. */
export function registerEmbeds(): void {
  registerEmbed(EMBED_TYPE.IMAGE, imageEmbed);
  registerEmbed(EMBED_TYPE.AUDIO, new AudioEmbed());
  registerEmbed(EMBED_TYPE.VIDEO, new VideoEmbed());
  registerEmbed(EMBED_TYPE.MERMAID, mermaidEmbed);
  registerEmbed(EMBED_TYPE.PLANTUML, plantumlEmbed);
  registerEmbed(EMBED_TYPE.FLOWCHART, flowchartEmbed);
  registerEmbed(EMBED_TYPE.HR, horizontalRule);
  registerEmbed(EMBED_TYPE.OFFICE, new OfficeEmbed());
  registerEmbed(EMBED_TYPE.WEBPAGE, new WebPage());
  registerEmbed(EMBED_TYPE.DRAWIO, DrawIoEmbed);
  registerEmbed(EMBED_TYPE.CHARTJS, new ChartEmbed());
  registerEmbed(EMBED_TYPE.TOC, tableOfContents);
  registerEmbed(EMBED_TYPE.MATHJAX, mathEmbed);
  registerEmbed(EMBED_TYPE.SNAPSHOT, snapshot);
}

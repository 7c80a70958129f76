import type { Chart } from "chart.js";
import { assert } from "../../../commons/index.ts";
import type { ScriptAddresses } from "../editor/EditorOptions.ts";
import { loadPackagedScript } from "./packagedScripts.ts";

/** Answers the library's constructor, with all chart types registered. After a failure the next call tries again. */
export async function loadChartLibrary(cdn: ScriptAddresses | undefined): Promise<typeof Chart> {
  await loadPackagedScript(cdn, "chartjs", "editor-chartjs");
  const library = (window as { Chart?: typeof Chart }).Chart;
  assert(library, "the chart library did not start");
  // Greys that can be read on a light and on a dark page; its own are for a light one.
  library.defaults.color = "#8f959e";
  library.defaults.borderColor = "#8f959e33";
  return library;
}

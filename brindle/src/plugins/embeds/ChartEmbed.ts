import type { Chart, ChartConfiguration } from "chart.js";
import { assert, type MediaEmbedData } from "../../../../commons/index.ts";
import type { EmbedOptions } from "../../blocks/EmbedClass.ts";
import type { Editor } from "../../editor/Editor.ts";
import { getEditor } from "../../editor/registry.ts";
import { EMBED_TYPE } from "../../interface/enums.ts";
import { toError } from "../../interface/errors.ts";
import { createElement } from "../../utils/dom.ts";
import { loadChartLibrary } from "../../utils/loadChartLibrary.ts";
import { t } from "../../locale/i18n.ts";
import { drawInFrame } from "../../drawings/drawInFrame.ts";
import { MediaEmbed } from "./media/MediaEmbed.ts";
import { readChartConfiguration } from "./readChartConfiguration.ts";

const HOST_PREFIX = "callback:";

/** The library keeps every chart until it is destroyed, so each editor's are known here, by their embed. */
const chartsByEditor = new WeakMap<Editor, Map<HTMLElement, Chart>>();

function getCharts(editor: Editor): Map<HTMLElement, Chart> {
  const known = chartsByEditor.get(editor);
  if (known) return known;
  const charts = new Map<HTMLElement, Chart>();
  chartsByEditor.set(editor, charts);
  editor.own(() => charts.forEach((chart) => chart.destroy()));
  return charts;
}

/** One that takes longer would hold up the page at each of its changes. */
const MAX_DRAWING_MS = 1000;

/** Fails for a chart that a page cannot draw in an acceptable time. */
async function tryChart(editor: Editor, element: HTMLElement, configuration: unknown): Promise<void> {
  const { offsetWidth: width, offsetHeight: height } = element;
  const answer = await drawInFrame(editor, "", { kind: "chart", configuration, width, height });
  if (!("durationMs" in answer) || answer.durationMs > MAX_DRAWING_MS) throw new Error(t("common.drawingTooSlow"));
}

/** The host's own is trusted; any other comes from whoever wrote the note. */
async function readConfiguration(editor: Editor, element: HTMLElement, source: string): Promise<ChartConfiguration> {
  if (source.startsWith(HOST_PREFIX)) {
    assert(editor.callbacks.onGetChartJsData, "the host has no chart data");
    return readChartConfiguration(await editor.callbacks.onGetChartJsData(editor, source.slice(HOST_PREFIX.length)));
  }
  const configuration = readChartConfiguration(await readJson(source));
  await tryChart(editor, element, configuration);
  return configuration;
}

async function readJson(source: string): Promise<unknown> {
  if (!/^https?:\/\//.test(source)) return JSON.parse(source);
  // Anybody can write the address, so it gets neither token nor cookies.
  const response = await fetch(source, { credentials: "omit" });
  if (!response.ok) throw new Error(`Request failed with status code ${response.status}`);
  return response.json();
}

async function drawChart(editor: Editor, element: HTMLElement, source: string): Promise<void> {
  const canvas = createElement("canvas", ["editor-chartjs-canvas"], element);
  element.classList.add("loading");
  try {
    const configuration = await readConfiguration(editor, element, source);
    const Library = await loadChartLibrary(editor.options.cdn);
    if (!canvas.isConnected) return;
    const charts = getCharts(editor);
    for (const [owner, chart] of charts) {
      if (chart.canvas.isConnected) continue;
      chart.destroy();
      charts.delete(owner);
    }
    const options = { maintainAspectRatio: !element.style.height, ...configuration.options, onClick: undefined };
    charts.set(element, new Library(canvas, { ...configuration, options }));
  } catch (error) {
    // One that failed halfway is registered too.
    (window as { Chart?: typeof Chart }).Chart?.getChart?.(canvas)?.destroy();
    canvas.replaceWith(createElement("div", ["chartjs-error"], null, toError(error).message));
  } finally {
    element.classList.remove("loading");
  }
}

/** A chart that the host has inserted. Its source is an address, a key for the host, or the configuration as JSON. */
export class ChartEmbed extends MediaEmbed {
  constructor() {
    super(EMBED_TYPE.CHARTJS, "div", "", 0);
  }

  override getEmbedOptions(): EmbedOptions {
    return { menuItems: [] };
  }

  /** A size may also be a CSS length, which is kept as it is. */
  override saveData(editor: Editor, element: HTMLElement): MediaEmbedData {
    const { widthText, heightText } = element.dataset;
    const lengths: object = { ...(widthText && { width: widthText }), ...(heightText && { height: heightText }) };
    return { ...super.saveData(editor, element), ...lengths };
  }

  handleEmbedClicked(block: HTMLElement, _element: HTMLElement, { target }: MouseEvent): boolean {
    if (!(target instanceof HTMLCanvasElement)) return false;
    getEditor(block).selectBlock(block, 0, -1);
    return true;
  }

  protected override updateMedia(editor: Editor, container: HTMLElement, element: HTMLElement, data: MediaEmbedData) {
    super.updateMedia(editor, container, element, data);
    for (const side of ["width", "height"] as const) {
      const size: unknown = data[side];
      const isLength = typeof size === "string" && /^[\d.]+[a-z%]+$/i.test(size);
      element.dataset[`${side}Text`] = isLength ? size : "";
      if (isLength) element.style[side] = size;
    }
  }

  protected updateMediaSrc(editor: Editor, _container: HTMLElement, element: HTMLElement, src: string): void {
    void drawChart(editor, element, src);
  }
}

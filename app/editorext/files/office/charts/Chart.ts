/** A chart as one would describe it. Colours are as the browser reads them, sizes in pixels. */
export interface Chart {
  title?: Words;
  legend?: Legend;
  /** Behind all of it. */
  ground: string;
  frame: string;
  /** Of all text that has no look of its own. */
  textLook: TextLook;
  /** What stands at each place along the first axis: the name next to the values, and then those of whole groups. */
  names: string[][];
  groups: Group[];
  /** What a line does where a value is missing. */
  atGap: "break" | "goOn" | "fall";
}

export interface TextLook {
  color: string;
  size: number;
  weight: "bold" | "normal";
}

export interface Words {
  lines: string[];
  look: TextLook;
}

export interface Legend {
  side: "bottom" | "left" | "right" | "top";
  look: TextLook;
  /** The numbers of the entries that it leaves out. */
  leftOut: Set<number>;
}

export type Kind = "area" | "bar" | "bubble" | "doughnut" | "line" | "pie" | "radar" | "scatter";

/** Series of one kind, on the same axes. A chart can have several groups. */
export interface Group {
  kind: Kind;
  /** Bars that lie. */
  isAcross: boolean;
  /** Of "share" each value is a part of all in its place. */
  stacking: "none" | "share" | "sum";
  /** The axis that tells places, and the one that tells values. */
  along: Axis;
  up: Axis;
  series: Series[];
  /** Whether the legend names the points, since each has a colour of its own. */
  isColorful: boolean;
  /** Between the bars of two places, and over each other, as parts of a bar's width. */
  gap: number;
  overlap: number;
  /** Whether the lines of a net enclose grounds. */
  isFilled: boolean;
  /** Of a ring, in percent. */
  hole: number;
  /** In degrees. */
  start: number;
  /** The colour of lines from the least to the largest value in each place, as in the charts of stocks. */
  rangeColor?: string;
  /** The colours of bars from the first to the last value in each place: of a gain and of a loss. */
  changeColors?: [gain: string, loss: string];
}

export interface Axis {
  id: string;
  title?: Words;
  isShown: boolean;
  look: TextLook;
  /** Nothing where there are no lines across the chart. */
  lineColor?: string;
  /** Above or on the right. */
  isFar: boolean;
  isReversed: boolean;
  isLogarithmic: boolean;
  /** Whether the first and last value lie on the chart's edges. */
  isTight: boolean;
  /** NaN where the file leaves it to the program. */
  least: number;
  most: number;
  step: number;
  write(value: number): string;
}

export type Marker = "circle" | "cross" | "crossRot" | "line" | "rect" | "rectRot" | "star" | "triangle";

export interface Series {
  name: string;
  /** Whether that is the file's name for it. */
  isNamed: boolean;
  /** With NaN in the gaps. */
  values: number[];
  /** Of points that have a place of their own on both axes. */
  places: number[];
  sizes: number[];
  /** What the legend shows. */
  color: string;
  /** One for each point, or one for all. */
  fills: string[];
  line: { color: string; width: number; dash: number[] };
  isSmooth: boolean;
  marker?: { shape: Marker; size: number; color: string };
  /** How far each value may be off, below and above. */
  errors: [below: number, above: number][];
  /** What the file writes at its points. */
  labels: (Label | undefined)[];
}

export interface Label {
  text: string;
  look: TextLook;
  side: "above" | "below" | "fitting" | "inside" | "left" | "middle" | "outside" | "right" | "start";
}

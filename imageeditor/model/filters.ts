/** Four bytes a pixel, not premultiplied, as in a canvas's `ImageData`. */
export interface Pixels {
  data: Uint8ClampedArray;
  width: number;
  height: number;
}

export const PLAIN_FILTERS = ["Grayscale", "Invert", "Sepia", "Vintage", "Blur", "Sharpen", "Emboss"] as const;

export const BLEND_MODES = {
  Add: (own: number, other: number) => own + other,
  Subtract: (own: number, other: number) => own - other,
  Difference: (own: number, other: number) => Math.abs(own - other),
  Multiply: (own: number, other: number) => (own * other) / 255,
  Screen: (own: number, other: number) => 255 - ((255 - own) * (255 - other)) / 255,
  Lighten: Math.max,
  Darken: Math.min,
};

export type BlendMode = keyof typeof BLEND_MODES;

/** The filters that are on. Colours are "#rrggbb"; amounts are steps of a channel unless said otherwise. */
export interface Filters extends Partial<Record<(typeof PLAIN_FILTERS)[number], true>> {
  /** Makes what is this near to white transparent. */
  RemoveWhite?: { amount: number };
  /** The same for any colour. */
  ColorFilter?: { amount: number; color: string };
  Brightness?: { amount: number };
  Noise?: { amount: number };
  /** The side of a tile in pixels; in a large picture, of its size on the screen. */
  Pixelate?: { amount: number };
  /** In percent. */
  Tint?: { amount: number; color: string };
  Multiply?: { color: string };
  Blend?: { color: string; mode: BlendMode };
}

type Rgb = readonly [number, number, number];

const GRAY: Rgb = [0.2126, 0.7152, 0.0722];

function parseColor(color: string): Rgb {
  const value = Number.parseInt(color.slice(1), 16);
  return [value >> 16, (value >> 8) & 255, value & 255];
}

function weigh(data: Uint8ClampedArray, at: number, weights: Rgb): number {
  return (data[at] ?? 0) * weights[0] + (data[at + 1] ?? 0) * weights[1] + (data[at + 2] ?? 0) * weights[2];
}

function mixChannels({ data }: Pixels, red: Rgb, green: Rgb, blue: Rgb): void {
  for (let at = 0; at < data.length; at += 4) {
    const newRed = weigh(data, at, red);
    const newGreen = weigh(data, at, green);
    data[at + 2] = weigh(data, at, blue);
    data[at + 1] = newGreen;
    data[at] = newRed;
  }
}

/** Changes each channel by itself, given its value and that of the same channel of a colour. */
function mapChannels({ data }: Pixels, change: (own: number, other: number) => number, color = "#000000"): void {
  for (const [channel, other] of parseColor(color).entries()) {
    const table = Uint8ClampedArray.from({ length: 256 }, (_, own) => change(own, other));
    for (let at = channel; at < data.length; at += 4) data[at] = table[data[at] ?? 0] ?? 0;
  }
}

function removeColor({ data }: Pixels, color: string, reach: number): void {
  const [red, green, blue] = parseColor(color);
  const isNear = (at: number, value: number) => Math.abs((data[at] ?? 0) - value) <= reach;
  for (let at = 0; at < data.length; at += 4) {
    if (isNear(at, red) && isNear(at + 1, green) && isNear(at + 2, blue)) data[at + 3] = 0;
  }
}

/** The grain is the same each time, so that what is saved is what was shown. */
function addNoise({ data }: Pixels, amount: number): void {
  let seed = 1;
  for (let at = 0; at < data.length; at += 4) {
    seed = (Math.imul(seed, 1_664_525) + 1_013_904_223) | 0;
    const grain = (seed / 2 ** 32) * amount;
    for (let channel = at; channel < at + 3; channel++) data[channel] = (data[channel] ?? 0) + grain;
  }
}

/** What is one pixel of a picture that fits the screen. By single ones a relief or tiles of a photo could not be seen. */
function grainOf({ width, height }: Pixels): number {
  return Math.ceil(Math.max(width, height) / 1000);
}

/** Sets each colour against those that lie this far from it on its four sides. */
function convolve({ data, width, height }: Pixels, kind: "sharpen" | "emboss", reach: number): void {
  const before = data.slice();
  const read = (at: number) => before[at] ?? 0;
  for (let y = 0; y < height; y++) {
    const [up, down] = [-4 * width * Math.min(reach, y), 4 * width * Math.min(reach, height - 1 - y)];
    for (let x = 0; x < width; x++) {
      const left = -4 * Math.min(reach, x);
      const right = 4 * Math.min(reach, width - 1 - x);
      const start = 4 * (y * width + x);
      for (let at = start; at < start + 3; at++) {
        const [ahead, behind] = [read(at + right) + read(at + down), read(at + left) + read(at + up)];
        data[at] = kind === "sharpen" ? 5 * read(at) - ahead - behind : read(at) + 2 * (ahead - behind);
      }
    }
  }
}

/** Lets the colours be averaged: a transparent pixel then adds nothing of the black that it holds. */
function withPremultiplied({ data }: Pixels, work: () => void): void {
  const scaleColors = (factorOf: (alpha: number) => number) => {
    for (let at = 0; at < data.length; at += 4) {
      const alpha = data[at + 3] ?? 0;
      if (alpha === 255) continue;
      for (let channel = at; channel < at + 3; channel++) data[channel] = (data[channel] ?? 0) * factorOf(alpha);
    }
  };
  scaleColors((alpha) => alpha / 255);
  work();
  scaleColors((alpha) => alpha && 255 / alpha);
}

/** A running mean along one row or column of one channel. */
function blurLine(data: Uint8ClampedArray, line: Uint8ClampedArray, start: number, step: number, radius: number): void {
  const last = line.length - 1;
  for (let index = 0; index <= last; index++) line[index] = data[start + index * step] ?? 0;
  let sum = 0;
  for (let index = -radius; index <= radius; index++) sum += line[Math.min(Math.max(index, 0), last)] ?? 0;
  for (let index = 0; index <= last; index++) {
    data[start + index * step] = sum / (2 * radius + 1);
    sum += (line[Math.min(index + radius + 1, last)] ?? 0) - (line[Math.max(index - radius, 0)] ?? 0);
  }
}

/** The radius grows with the picture, or the blur of a photo could not be seen. */
function blur({ data, width, height }: Pixels): void {
  const radius = Math.ceil(Math.max(width, height) / 250);
  const [row, column] = [new Uint8ClampedArray(width), new Uint8ClampedArray(height)];
  for (let line = 0; line < 4 * height; line++) blurLine(data, row, (line >> 2) * 4 * width + (line & 3), 4, radius);
  for (let line = 0; line < 4 * width; line++) blurLine(data, column, line, 4 * width, radius);
}

function pixelate({ data, width, height }: Pixels, side: number): void {
  for (let top = 0; top < height; top += side) {
    for (let left = 0; left < width; left += side) {
      const [right, bottom] = [Math.min(left + side, width), Math.min(top + side, height)];
      for (let channel = 0; channel < 4; channel++) {
        let sum = 0;
        for (let y = top; y < bottom; y++)
          for (let x = left; x < right; x++) sum += data[4 * (y * width + x) + channel] ?? 0;
        const mean = sum / ((right - left) * (bottom - top));
        for (let y = top; y < bottom; y++)
          for (let x = left; x < right; x++) data[4 * (y * width + x) + channel] = mean;
      }
    }
  }
}

/** In place, and in one order whichever was turned on first. Colours are removed while they are still the original's. */
export function applyFilters(pixels: Pixels, filters: Filters): void {
  const { RemoveWhite, ColorFilter, Brightness, Noise, Pixelate, Tint, Multiply, Blend } = filters;
  if (RemoveWhite) removeColor(pixels, "#ffffff", RemoveWhite.amount);
  if (ColorFilter) removeColor(pixels, ColorFilter.color, ColorFilter.amount);
  if (filters.Grayscale) mixChannels(pixels, GRAY, GRAY, GRAY);
  if (filters.Invert) mapChannels(pixels, (own) => 255 - own);
  if (filters.Sepia) mixChannels(pixels, [0.393, 0.769, 0.189], [0.349, 0.686, 0.168], [0.272, 0.534, 0.131]);
  if (filters.Vintage) {
    mixChannels(pixels, [0.7, 0.25, 0.05], [0.1, 0.8, 0.05], [0.1, 0.2, 0.55]);
    mapChannels(pixels, (own, haze) => own * 0.85 + haze, "#241a10");
  }
  if (Brightness) mapChannels(pixels, (own) => own + Brightness.amount);
  if (Tint) mapChannels(pixels, (own, other) => own + ((other - own) * Tint.amount) / 100, Tint.color);
  if (Multiply) mapChannels(pixels, BLEND_MODES.Multiply, Multiply.color);
  if (Blend) mapChannels(pixels, BLEND_MODES[Blend.mode], Blend.color);
  if (filters.Blur) withPremultiplied(pixels, () => blur(pixels));
  if (filters.Sharpen) convolve(pixels, "sharpen", 1);
  if (filters.Emboss) convolve(pixels, "emboss", grainOf(pixels));
  if (Noise) addNoise(pixels, Noise.amount);
  if (Pixelate) withPremultiplied(pixels, () => pixelate(pixels, Pixelate.amount * grainOf(pixels)));
}

/** Makes a mask's alpha say what stays of the picture. One without transparency keeps what is under its light parts. */
export function toStencil({ data }: Pixels): void {
  for (let at = 3; at < data.length; at += 4) if (data[at] !== 255) return;
  for (let at = 0; at < data.length; at += 4) data[at + 3] = weigh(data, at, GRAY);
}

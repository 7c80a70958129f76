import { clamp } from "es-toolkit";
import { makeAutoObservable } from "mobx";
import type { Matrix, Point, Size } from "./geometry.ts";

const [MIN_LEVEL, MAX_LEVEL] = [0.5, 5];

/** Where in the editor's area the picture is shown, and how large. It has no say in what is saved. */
export class Viewport {
  level = 1;
  private area: Size = { width: 1000, height: 800 };
  /** How far the hand has moved the picture from the centre, in its own pixels. */
  private pan: Point = { x: 0, y: 0 };

  constructor(private readonly getPictureSize: () => Size) {
    makeAutoObservable(this, {}, { deep: false });
  }

  /** The level at which the picture fills the area; 1 for one that had to be made smaller to fit. */
  get maxScaleLevel(): number {
    return Math.max(Math.floor(this.fillingScale * 100) / 100, 1);
  }

  /** Pixels of the screen for one of the picture. */
  get scale(): number {
    const { level, maxScaleLevel } = this;
    const magnified = level <= maxScaleLevel ? level : maxScaleLevel * (level - maxScaleLevel + 1);
    return Math.min(this.fillingScale, 1) * magnified;
  }

  /** From the picture's pixels to those of the area. */
  get matrix(): Matrix {
    const { area, scale } = this;
    const { width, height } = this.getPictureSize();
    const pan = this.limit(this.pan);
    const left = Math.round(area.width / 2 + (pan.x - width / 2) * scale);
    const top = Math.round(area.height / 2 + (pan.y - height / 2) * scale);
    return [scale, 0, 0, scale, left, top];
  }

  get canZoomIn(): boolean {
    return this.level < MAX_LEVEL;
  }

  get canZoomOut(): boolean {
    return this.level > MIN_LEVEL;
  }

  setCanvasSize(area: Size): void {
    this.area = { width: Math.max(area.width, 1), height: Math.max(area.height, 1) };
  }

  /** One step, which stops where the picture just fills the area. */
  zoom(direction: 1 | -1): void {
    const { level, maxScaleLevel } = this;
    const tenths = direction > 0 ? Math.floor(level * 10 + 1e-6) + 1 : Math.ceil(level * 10 - 1e-6) - 1;
    const next = clamp(tenths / 10, MIN_LEVEL, MAX_LEVEL);
    this.level = (level - maxScaleLevel) * (next - maxScaleLevel) < 0 ? maxScaleLevel : next;
  }

  /** @param shift In pixels of the picture. */
  panBy(shift: Point): void {
    const { x, y } = this.limit(this.pan);
    this.pan = this.limit({ x: x + shift.x, y: y + shift.y });
  }

  reset(): void {
    this.level = 1;
    this.pan = { x: 0, y: 0 };
  }

  private get fillingScale(): number {
    const { width, height } = this.getPictureSize();
    return Math.min(this.area.width / width, this.area.height / height);
  }

  /** The picture moves only as far as it reaches out of the area. */
  private limit({ x, y }: Point): Point {
    const { width, height } = this.getPictureSize();
    const spareX = Math.max(width - this.area.width / this.scale, 0) / 2;
    const spareY = Math.max(height - this.area.height / this.scale, 0) / 2;
    return { x: clamp(x, -spareX, spareX), y: clamp(y, -spareY, spareY) };
  }
}

import { clamp, pick } from "es-toolkit";
import { makeAutoObservable } from "mobx";
import { EditHistory } from "./EditHistory.ts";
import { centerOf, chain, invert, type Point, type Rect, type Size, translation } from "./geometry.ts";
import { createPicture, crop, type Picture, putObject, removeObject, sizeOf, toResult } from "./Picture.ts";
import {
  type Content,
  type IconName,
  type PictureObject,
  type ShapeName,
  stretch,
  type Styles,
  type TextObject,
} from "./PictureObject.ts";
import { Viewport } from "./Viewport.ts";

export const MENUS = ["resize", "crop", "flip", "rotate", "draw", "shape", "icon", "text", "mask", "filter"] as const;
export type MenuName = (typeof MENUS)[number] | "history";

/** The history's name for each kind of object. */
export const KIND_TITLES = { draw: "Draw", shape: "Shape", icon: "Icon", text: "Text", image: "Icon", mask: "Mask" };

export type MeasureText = (content: Extract<Content, { kind: "text" }>) => Size;

/** What the tools that make objects will make next. */
interface Tools {
  isStraight: boolean;
  shape: ShapeName;
  icon: IconName;
}

/** Marks are as easy to see on a photo as on a small screenshot. */
function createStyles({ width, height }: Size): Styles {
  const side = Math.max(width, height);
  const [color, strokeWidth] = ["#ff4040", clamp(Math.round(side / 200), 3, 40)];
  const fontSize = clamp(Math.round(side / 25), 16, 300);
  return {
    draw: { color, strokeWidth },
    shape: { fill: null, stroke: color, strokeWidth },
    icon: { color },
    text: { color, fontSize, bold: false, italic: false, underline: false, align: "left" },
  };
}

/** One picture being edited: its history, the open menu, the selection and the tools' settings. It needs no page. */
export class EditSession {
  readonly history: EditHistory;
  readonly viewport = new Viewport(() => this.size);
  menu: MenuName | null = null;
  isHandOn = false;
  tools: Tools = { isStraight: false, shape: "Rectangle", icon: "Arrow" };
  styles: Styles;
  /** In pixels of the result, while the crop menu is open. */
  cropBox: Rect | null = null;
  /** Width to height; null leaves it free. */
  cropRatio: number | null = null;
  /** What is shown during a drag or while a text is typed. It becomes one step at its end. */
  private draft: Picture | null = null;
  private selectedId: number | null = null;
  private isTyping = false;
  private lastId = 0;

  constructor(
    size: Size,
    private readonly measureText: MeasureText,
  ) {
    this.history = new EditHistory(createPicture(size));
    this.styles = createStyles(size);
    makeAutoObservable(this, {}, { deep: false });
  }

  get picture(): Picture {
    return this.draft ?? this.history.picture;
  }

  get size(): Size {
    return sizeOf(this.picture);
  }

  get selected(): PictureObject | undefined {
    return this.picture.objects.find(({ id }) => id === this.selectedId);
  }

  get typedText(): TextObject | undefined {
    return this.isTyping && this.selected?.kind === "text" ? this.selected : undefined;
  }

  preview(picture: Picture | null): void {
    this.draft = picture;
  }

  commit(picture: Picture, title: string, detail?: string): void {
    this.draft = null;
    this.history.add({ picture, title, detail });
  }

  goTo(index: number): void {
    this.select(undefined);
    this.draft = null;
    this.cropBox = null;
    this.history.goTo(index);
  }

  undo(): void {
    this.finishTyping();
    this.goTo(this.history.index - 1);
  }

  redo(): void {
    this.finishTyping();
    this.goTo(this.history.index + 1);
  }

  /** Back to the original, as a step that can be undone. */
  reset(): void {
    this.openMenu(null);
    this.commit(this.history.original, "Reset");
    this.viewport.reset();
  }

  openMenu(menu: MenuName | null): void {
    this.select(undefined);
    this.menu = menu;
    this.isHandOn = false;
    this.cropBox = null;
    this.cropRatio = null;
    if (menu === "crop" || menu === "shape" || menu === "resize") this.viewport.reset();
  }

  toggleHand(): void {
    this.finishTyping();
    this.isHandOn = !this.isHandOn;
  }

  chooseTool(tool: Partial<Tools>): void {
    this.select(undefined);
    this.isHandOn = false;
    this.tools = { ...this.tools, ...tool };
  }

  /** The object's menu opens and shows its style. */
  select(object: PictureObject | undefined): void {
    this.finishTyping();
    this.selectedId = object?.id ?? null;
    if (!object) return;
    this.menu = object.kind === "image" ? "icon" : object.kind;
    if ("imageId" in object) return;
    const names = Object.keys(this.styles[object.kind]) as (keyof PictureObject)[];
    this.styles = { ...this.styles, [object.kind]: pick(object, names) };
  }

  /** An object that stands upright in the result, with its box at `rect`. It is not on the picture yet. */
  createObject(content: Content, rect: Rect): PictureObject {
    const { x, y } = centerOf(rect);
    const matrix = chain(translation(x, y), invert(toResult(this.picture)));
    return { ...content, id: ++this.lastId, matrix, width: rect.width, height: rect.height };
  }

  /** Puts a file of the user's in the middle, no larger than the picture. */
  addImage(kind: "image" | "mask", imageId: number, natural: Size): void {
    const { size } = this;
    const share = kind === "mask" ? 1 : 0.5;
    const scale = Math.min((share * size.width) / natural.width, (share * size.height) / natural.height, 1);
    const [width, height] = [natural.width * scale, natural.height * scale];
    const rect = { x: (size.width - width) / 2, y: (size.height - height) / 2, width, height };
    const object = this.createObject({ kind, imageId }, rect);
    this.commit(putObject(this.picture, object), KIND_TITLES[kind], "Add");
    this.select(object);
  }

  /** For the next objects of the kind, and for the selected one. Until `isFinal` the history takes no step. */
  setStyle<Kind extends keyof Styles>(kind: Kind, change: Partial<Styles[Kind]>, isFinal = true): void {
    this.styles = { ...this.styles, [kind]: { ...this.styles[kind], ...change } };
    if (this.selected?.kind !== kind) return;
    this.draft = putObject(this.picture, this.fitToText({ ...this.selected, ...change }));
    if (isFinal && !this.isTyping) this.commit(this.picture, KIND_TITLES[kind], "Change");
  }

  deleteSelected(): void {
    this.finishTyping();
    const { selected } = this;
    if (selected) this.commit(removeObject(this.picture, selected.id), "Delete", KIND_TITLES[selected.kind]);
  }

  deleteAll(): void {
    this.finishTyping();
    this.commit({ ...this.picture, objects: [] }, "Delete", "All");
  }

  /** The selected mask, else the one loaded last. */
  get pendingMask(): PictureObject | undefined {
    return this.selected?.kind === "mask"
      ? this.selected
      : this.picture.objects.findLast(({ kind }) => kind === "mask");
  }

  applyMask(): void {
    const { picture, pendingMask: mask } = this;
    if (mask) this.commit({ ...removeObject(picture, mask.id), masks: [...picture.masks, mask] }, "Mask", "Apply");
  }

  setCropBox(box: Rect | null): void {
    this.cropBox = box;
  }

  /** Starts with the largest box of the ratio. */
  setCropRatio(ratio: number | null): void {
    this.cropRatio = ratio;
    if (ratio === null) return;
    const { size } = this;
    const width = Math.min(size.width, size.height * ratio);
    const height = width / ratio;
    this.cropBox = { x: (size.width - width) / 2, y: (size.height - height) / 2, width, height };
  }

  applyCrop(): void {
    if (!this.cropBox) return;
    const cropped = crop(this.picture, this.cropBox);
    this.commit(cropped, "Crop", `${cropped.frame.width} × ${cropped.frame.height}`);
    this.openMenu(null);
    this.viewport.reset();
  }

  /** A new text whose first line starts at the point. */
  startText({ x, y }: Point): void {
    const content = { kind: "text", text: "", ...this.styles.text } as const;
    const size = this.measureText(content);
    const object = this.createObject(content, { x, y: y - size.height / 2, ...size });
    this.select(object);
    this.draft = putObject(this.picture, object);
    this.isTyping = true;
  }

  editSelectedText(): void {
    this.isTyping = this.selected?.kind === "text";
  }

  type(text: string): void {
    if (this.typedText) this.draft = putObject(this.picture, this.fitToText({ ...this.typedText, text }));
  }

  /** A text that was left empty is removed. */
  finishTyping(): void {
    const object = this.typedText;
    this.isTyping = false;
    if (!object) return;
    const isNew = !this.history.picture.objects.some(({ id }) => id === object.id);
    if (object.text.trim()) this.commit(this.picture, "Text", isNew ? "Add" : "Change");
    else this.commit(removeObject(this.picture, object.id), "Delete", "Text");
  }

  private fitToText(object: PictureObject): PictureObject {
    return object.kind === "text" ? stretch(object, this.measureText(object), { x: 1, y: 1 }) : object;
  }
}

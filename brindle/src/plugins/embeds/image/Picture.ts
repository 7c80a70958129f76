// The pictures of a block in their three forms: the stored fields, a record each, and the attributes of an image element.
import { type EmbedData, type ImageEmbedData, imageKey } from "../../../../../commons/index.ts";
import { asList, asSize, asText } from "../../../blocks/box/storedFields.ts";
import { getChildEmbed } from "../../../blocks/Embed.ts";
import { EDITOR_CLASS } from "../../../interface/EDITOR_CLASS.ts";
import { ReservedMediaSrcType } from "../../../interface/enums.ts";
import { t } from "../../../locale/i18n.ts";
import { getDataToSave, keepData } from "../media/keptData.ts";

export interface Picture {
  /** A resource name or an address. */
  source: string;
  width?: number;
  height?: number;
  comments: string[];
  title?: string;
  alt?: string;
  link?: string;
  /** As it came into the note. */
  fileName?: string;
}

export const IMAGE_CLASS = "editor-image";
const SOURCE_SEPARATOR = "|";
const COMMENT_PREFIX = "comment-";
const TEXT_FIELDS = ["title", "alt", "link"] as const;
const WITHOUT_PICTURE = new Set<string>([
  "",
  ReservedMediaSrcType.Empty,
  ReservedMediaSrcType.Loading,
  ReservedMediaSrcType.Error,
]);

export function isExternalSource(source: string): boolean {
  return /^(https?|file):/.test(source);
}

export function getStoredSource({ src }: EmbedData): string {
  return asText(Array.isArray(src) ? src[0] : src);
}

/** A picture that is alone in its block has it from its upload, without a prefix. */
export function getFileName(data: EmbedData, source: string): string {
  const isAlone = !getStoredSource(data).includes(SOURCE_SEPARATOR);
  return asText(data[imageKey(source, "fileName")]) || (isAlone ? asText(data.fileName) : "");
}

export function fromImageData(data: EmbedData): Picture[] {
  const sources = getStoredSource(data).split(SOURCE_SEPARATOR);
  return sources
    .filter((source) => !WITHOUT_PICTURE.has(source))
    .map((source) => {
      const prefix = imageKey(source, "");
      const [title, alt, link] = TEXT_FIELDS.map((field) => asText(data[prefix + field]));
      // An id becomes part of an attribute's name.
      const comments = asList(data[`${prefix}comments`])
        .map(asText)
        .filter((id) => /^[\w.-]+$/.test(id));
      const [width, height] = [asSize(data[`${prefix}width`]), asSize(data[`${prefix}height`])];
      return { source, width, height, comments, title, alt, link, fileName: getFileName(data, source) };
    });
}

/** Two pictures with one source share their fields, and the later one decides. */
export function toImageData(pictures: Picture[]): ImageEmbedData {
  if (pictures.length === 0)
    return { src: ReservedMediaSrcType.Empty, exportSpec: [{ type: "text", data: t("image.imageLoadError") }] };
  const data: ImageEmbedData = { src: pictures.map(({ source }) => source).join(SOURCE_SEPARATOR) };
  for (const picture of pictures) {
    const prefix = imageKey(picture.source, "");
    if (picture.width) data[`${prefix}width`] = Math.trunc(picture.width);
    if (picture.width && picture.height) data[`${prefix}height`] = Math.trunc(picture.height);
    data[`${prefix}comments`] = picture.comments;
    for (const field of TEXT_FIELDS) if (picture[field]) data[prefix + field] = picture[field];
    if (picture.fileName) data[pictures.length > 1 ? `${prefix}fileName` : "fileName"] = picture.fileName;
  }
  return data;
}

/** Of a picture block or of its images container. Those that failed to load count too. */
export function getImages(parent: HTMLElement): HTMLImageElement[] {
  const container = parent.classList.contains(EDITOR_CLASS.BLOCK) ? getChildEmbed(parent) : parent;
  return [...container.querySelectorAll<HTMLImageElement>(`img.${IMAGE_CLASS}`)];
}

function getCommentAttributes(image: HTMLImageElement): Attr[] {
  return [...image.attributes].filter(({ name }) => name.startsWith(COMMENT_PREFIX));
}

export function readPicture(image: HTMLImageElement): Picture {
  const { src = "", width, height, link, fileName } = image.dataset;
  const comments = getCommentAttributes(image).map(({ value }) => value);
  const { title, alt } = image;
  return { source: src, width: asSize(width), height: asSize(height), comments, title, alt, link, fileName };
}

export function readPictures(parent: HTMLElement): Picture[] {
  return getImages(parent).map(readPicture);
}

/** The data of an images container, to the letter as stored while its pictures are unchanged. */
export function saveImageData(container: HTMLElement): ImageEmbedData {
  return getDataToSave(container, toImageData(readPictures(container)));
}

/** Declares that the pictures as they are now stand for this stored data. */
export function keepImageData(container: HTMLElement, stored: EmbedData): void {
  keepData(container, stored, toImageData(readPictures(container)));
}

function writeAttribute(image: HTMLImageElement, name: string, value: string | number | undefined): void {
  if (value) image.setAttribute(name, String(value));
  else image.removeAttribute(name);
}

/** The stylesheet lets the height follow the width; the attribute only holds the place until the picture has loaded. */
export function writeSize(image: HTMLImageElement, size: Pick<Picture, "width" | "height">): void {
  for (const side of ["width", "height"] as const) {
    writeAttribute(image, `data-${side}`, size[side]);
    writeAttribute(image, side, size[side] && `${size[side]}px`);
  }
  // A drawing may have proportions but no size, and would shrink to a speck. In Safari one on the page tells how
  // large it shows, so a copy is asked.
  if (!size.width && image.naturalWidth && /\.svg\b/i.test(image.dataset.src ?? ""))
    writeAttribute(image, "width", (image.cloneNode() as HTMLImageElement).naturalWidth);
}

export function writeComments(image: HTMLImageElement, ids: string[]): void {
  for (const attribute of getCommentAttributes(image)) image.removeAttributeNode(attribute);
  for (const id of ids) image.setAttribute(COMMENT_PREFIX + id.toLowerCase(), id);
  image.classList.toggle(EDITOR_CLASS.COMMENT, ids.length > 0);
}

export function writePicture(image: HTMLImageElement, picture: Picture): void {
  image.dataset.src = picture.source;
  writeSize(image, picture);
  writeComments(image, picture.comments);
  writeAttribute(image, "alt", picture.alt);
  // Not as its `alt`, which would be stored with the picture.
  writeAttribute(image, "aria-label", picture.alt || picture.title ? undefined : t("blocks.image"));
  writeAttribute(image, "title", picture.title);
  writeAttribute(image, "data-link", picture.link);
  writeAttribute(image, "data-file-name", picture.fileName);
  image.classList.toggle("editor-image-title", Boolean(picture.title));
  image.classList.toggle("editor-image-link", Boolean(picture.link));
}

import { delay } from "../../../../../base/index.ts";
import type { MediaEmbedData } from "../../../../../commons/index.ts";
import type { Editor } from "../../../editor/Editor.ts";
import { t } from "../../../locale/i18n.ts";
import { createElement } from "../../../utils/dom.ts";
import { Icons } from "../../../utils/icons.ts";
import { BLOCK_MENU_ORDER } from "../../../utils/menuOrders.ts";
import { createFileCard } from "../office/createFileCard.ts";
import { MediaEmbed } from "./MediaEmbed.ts";

/** Safari may know a film's size only this long after the rest. */
const SIZE_KNOWN_MS = 1000;

/** Of a film whose pictures the browser can't read, it plays the sound alone. */
function isUnplayable(player: HTMLMediaElement): boolean {
  const isRead = player.readyState > HTMLMediaElement.HAVE_NOTHING;
  return player.error !== null || (isRead && player instanceof HTMLVideoElement && player.videoWidth === 0);
}

/** Not so while another device still sends the file, or without a network. */
async function canLoad(address: string): Promise<boolean> {
  const response = await fetch(address, { headers: { range: "bytes=0-0" } }).catch(() => undefined);
  return response?.ok ?? false;
}

/** What the browser can't play can still be saved, or opened in another program. */
function watchPlayer(editor: Editor, element: HTMLElement, player: HTMLMediaElement, data: MediaEmbedData): void {
  let card: HTMLElement | undefined;
  const update = async () => {
    // Without its file it would still keep presses to itself.
    player.style.pointerEvents = player.error ? "none" : "";
    if (player instanceof HTMLVideoElement) player.classList.toggle("upright", player.videoHeight > player.videoWidth);
    card?.remove();
    card = undefined;
    if (!data.fileName || !isUnplayable(player)) return;
    // An export waits for the card.
    element.ariaBusy = "true";
    const [isThere] = await Promise.all([canLoad(player.src), delay(SIZE_KNOWN_MS)]);
    element.ariaBusy = null;
    // It may have been replaced, or be known better by now.
    if (isThere && player.parentElement && isUnplayable(player))
      card ??= element.appendChild(createFileCard(editor, data));
  };
  for (const event of ["loadstart", "loadedmetadata", "resize", "error"])
    player.addEventListener(event, () => void update());
}

/** A sound or a film, in the platform's player or in one that the host draws. */
class PlayerEmbed extends MediaEmbed {
  constructor(private readonly kind: "audio" | "video") {
    super(kind, kind, Icons[`${kind}Icon`], BLOCK_MENU_ORDER[kind]);
  }

  override getMenuText(): string {
    return t(`blocks.${this.kind}`);
  }

  override getAbstract(): string {
    return `[${this.getMenuText()}]`;
  }

  protected updateMediaSrc(
    editor: Editor,
    _container: HTMLElement,
    element: HTMLElement,
    src: string,
    data: MediaEmbedData,
  ): void {
    const { onRenderMediaPlayer, onUpdateMediaSrc } = editor.callbacks;
    if (onRenderMediaPlayer) {
      onRenderMediaPlayer(editor, element, data, this.kind);
    } else {
      const ariaLabel = data.fileName || this.getMenuText();
      const player = createElement(this.kind, null, element);
      Object.assign(player, { controls: true, preload: "metadata", ariaLabel });
      watchPlayer(editor, element, player, data);
    }
    if (onUpdateMediaSrc) onUpdateMediaSrc(editor, element, src, data);
    else element.querySelector(this.kind)?.setAttribute("src", editor.buildResourceUrl(src, data.fileName));
  }
}

export class AudioEmbed extends PlayerEmbed {
  constructor() {
    super("audio");
  }
}

export class VideoEmbed extends PlayerEmbed {
  constructor() {
    super("video");
  }
}

import type { MediaEmbedData } from "../../../../../commons/index.ts";
import type { Editor } from "../../../editor/Editor.ts";
import { t } from "../../../locale/i18n.ts";
import { createElement } from "../../../utils/dom.ts";
import { Icons } from "../../../utils/icons.ts";
import { BLOCK_MENU_ORDER } from "../../../utils/menuOrders.ts";
import { MediaEmbed } from "./MediaEmbed.ts";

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
      // Without its file it would still keep presses to itself.
      player.addEventListener("error", () => (player.style.pointerEvents = "none"));
      player.addEventListener("loadstart", () => (player.style.pointerEvents = ""));
    }
    if (onUpdateMediaSrc) onUpdateMediaSrc(editor, element, src, data);
    else element.querySelector(this.kind)?.setAttribute("src", editor.buildResourceUrl(src));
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

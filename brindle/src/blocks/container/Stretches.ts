import { chunk, difference, partition } from "es-toolkit";
import { EDITOR_CLASS } from "../../interface/EDITOR_CLASS.ts";

/** Tests make them small, so that every step crosses a border. */
export const stretching = {
  /** A shorter note is laid out as it is. */
  minBlocks: 400,
  blocksPerStretch: 50,
  /** How far beyond the screen nothing is skipped. */
  margin: "100%",
};
/** What the tallest screen shows. */
const FIRST_STRETCHES = 4;
/** As many as a frame has time for. */
const MEASURED_AT_ONCE = 8;

/** Laid out apart from the rest. The margins at its ends can't join those of the next blocks, so it overlaps these. */
const FAR = "far";
/** Keeps the height with which it was last laid out. */
const SKIPPED = "skipped";

const styles = new CSSStyleSheet();
styles.replaceSync(`
  slot {
    display: block;
    -webkit-user-modify: inherit;
  }
  /* An empty place to write in is a line high, and so is a stretch of hidden blocks unless it holds this. */
  slot::after {
    content: "";
    display: block;
  }
  /* Changes its size with what gives other heights to all blocks: another font, one that has loaded, more spacing. */
  .sample {
    position: absolute;
    top: 0;
    left: 0;
    visibility: hidden;
    width: 10ch;
    height: calc(10lh + var(--editor-block-margin-top, 0px));
  }
  .far {
    contain: layout;
    contain-intrinsic-height: auto 2000px;
    margin-block: var(--overlaps);
    overflow-clip-margin: 1000px;
  }
  @media screen {
    .skipped {
      content-visibility: auto;
      /* The line numbers go on behind it. What its blocks count themselves stays inside. */
      counter-increment: step var(--shown-blocks);
    }
  }`);

/** Other browsers lay the whole note out. */
const isSupported = CSS.supports("-webkit-user-modify: inherit") && CSS.supports("overflow-clip-margin: 1px");

type Member = Element | Text;

/** Not by its style: once asked for that, the browser measures a block that was never laid out as one without a box. */
function isShown(member: Element): boolean {
  return member.getClientRects().length > 0;
}

function getOverlap(upper: Element | undefined, lower: Element | undefined): string {
  if (!upper || !lower) return "0px";
  const margins = [getComputedStyle(upper).marginBottom, getComputedStyle(lower).marginTop];
  return `${-Math.max(0, Math.min(...margins.map(Number.parseFloat)))}px`;
}

/**
 * Lets the browser skip what is far from the screen. It would otherwise lay out and paint one list of all blocks, and
 * hand its whole text to the input method, with every key.
 *
 * The blocks of a long note are shown through slots of a shadow tree, some neighbours in each, and stay the children of
 * their container. Nothing else has to know: a skipped block is found, read out, selected and measured like any other.
 */
export class Stretches {
  private shadow?: ShadowRoot;
  private readonly slots: HTMLSlotElement[] = [];
  /** Those that never were laid out as they are now. */
  private readonly unmeasured = new Set<HTMLSlotElement>();
  /** Those that are laid out with the next frame, to be skipped after it. */
  private measured: HTMLSlotElement[] = [];
  private isFrameRequested = false;
  /** What came near the screen or left it gets other margins with the next frame. */
  private hasFollowedScreen = false;
  /** Or not yet known to be far. */
  private readonly nearScreen = new Set<Element>();
  private nearCaret: HTMLSlotElement[] = [];
  private readonly sample = document.createElement("span");
  private look = "";
  private readonly screen = new IntersectionObserver((entries) => this.followScreen(entries), {
    rootMargin: stretching.margin,
    scrollMargin: stretching.margin,
  });
  /** What is skipped keeps the height that it had before. */
  private readonly changes = new MutationObserver((records) => this.followChanges(records));

  constructor(private readonly container: HTMLElement) {}

  /** Call with what has come into the container: neighbours, in their order there. */
  place(added: readonly Member[]): void {
    if (!this.shadow) {
      if (isSupported && this.container.childElementCount > stretching.minBlocks) this.begin();
      return;
    }
    const previous = added[0]?.previousSibling as Member | null | undefined;
    const slot = previous?.assignedSlot ?? this.slots[0] ?? this.addSlot(0);
    const members = difference(slot.assignedNodes() as Member[], added);
    members.splice(previous ? members.indexOf(previous) + 1 : 0, 0, ...added);
    this.fill(slot, members);
  }

  /** For what the browser's own editing has put between the blocks. */
  placeStrays(): void {
    if (!this.shadow) return;
    for (const node of this.container.childNodes as NodeListOf<Member>) if (!node.assignedSlot) this.place([node]);
  }

  /** Call when blocks were hidden or shown. */
  layOutAnew(blocks: readonly Element[]): void {
    const slots = new Set(blocks.flatMap(({ assignedSlot }) => assignedSlot ?? []));
    for (const slot of slots) slot.classList.remove(FAR, SKIPPED);
    this.update([...slots]);
  }

  /** For a note that opens: its first screen is painted before the rest is laid out. `onPainted` runs between them. */
  layOutGradually(onPainted: () => void): void {
    if (!this.shadow) return onPainted();
    for (const slot of this.slots.slice(FIRST_STRETCHES)) {
      slot.classList.add(FAR, SKIPPED);
      this.unmeasured.add(slot);
    }
    this.requestFrame();
    requestAnimationFrame(() => setTimeout(onPainted));
  }

  /** Call before a jump to something far: heights on the way that are only guessed would lead it astray. */
  settleHeights(): void {
    this.followChanges(this.changes.takeRecords());
    if (this.shadow) this.checkLook();
    this.layOut([...this.unmeasured]);
  }

  private begin(): void {
    this.shadow = this.container.attachShadow({ mode: "open", slotAssignment: "manual" });
    this.shadow.adoptedStyleSheets = [styles];
    this.shadow.addEventListener("slotchange", ({ target }) => this.followChange(target as HTMLSlotElement));
    this.fill(this.addSlot(0), [...this.container.childNodes] as Member[]);
    this.container.addEventListener("keydown", () => this.followCaret(), { capture: true });
    this.changes.observe(this.container, { subtree: true, childList: true, characterData: true, attributes: true });
    this.followLook();
  }

  private addSlot(index: number): HTMLSlotElement {
    const slot = document.createElement("slot");
    this.shadow?.insertBefore(slot, this.slots[index] ?? null);
    this.slots.splice(index, 0, slot);
    this.nearScreen.add(slot);
    this.screen.observe(slot);
    return slot;
  }

  private fill(slot: HTMLSlotElement, members: Member[]): void {
    const size = stretching.blocksPerStretch;
    const [own = [], ...others] = members.length > 2 * size ? chunk(members, size) : [members];
    slot.assign(...own);
    let index = this.slots.indexOf(slot);
    for (const part of others) this.addSlot(++index).assign(...part);
  }

  private followChange(slot: HTMLSlotElement): void {
    if (slot.assignedNodes().length > 0) {
      if (!this.unmeasured.has(slot)) this.layOutAnew(slot.assignedElements());
    } else if (this.slots.length > 1) {
      this.slots.splice(this.slots.indexOf(slot), 1);
      this.screen.unobserve(slot);
      this.nearScreen.delete(slot);
      this.unmeasured.delete(slot);
      slot.remove();
    }
  }

  /** A block's margin also moves the one beside it, which may be in the next stretch. */
  private followChanges(records: readonly MutationRecord[]): void {
    const touched = new Set<Node | null | undefined>();
    for (const { target, previousSibling, nextSibling } of records) {
      const member = this.findMember(target);
      if (member) touched.add(member).add(member.previousSibling).add(member.nextSibling);
      else if (target === this.container) touched.add(previousSibling).add(nextSibling);
    }
    for (const member of touched as Set<Member | null | undefined>) {
      const slot = member?.assignedSlot;
      if (slot?.classList.contains(FAR)) this.unmeasured.add(slot);
    }
    if (this.unmeasured.size > 0) this.requestFrame();
  }

  private followLook(): void {
    this.sample.className = "sample";
    this.shadow?.append(this.sample);
    const observer = new ResizeObserver(() => this.checkLook());
    observer.observe(this.container);
    observer.observe(this.sample);
    const editor = this.findEditorElement();
    if (editor) new MutationObserver(() => this.checkLook()).observe(editor, { attributeFilter: ["class"] });
  }

  /** Its classes tell the view: list items have less room while they can be edited, for one. */
  private findEditorElement(): Element | null {
    return this.container.closest(`.${EDITOR_CLASS.EDITOR_MAIN}`);
  }

  /**
   * The heights hold for one width, font and view. A note that is shown again after it was hidden also gets them anew.
   */
  private checkLook(): void {
    const previous = this.look;
    const width = this.container.clientWidth;
    const view = this.findEditorElement()?.className;
    this.look = [width, this.sample.offsetWidth, this.sample.offsetHeight, view].join();
    if (width === 0 || this.look === previous) return;
    const [skipped, others] = partition(this.slots, ({ classList }) => classList.contains(SKIPPED));
    for (const slot of skipped) this.unmeasured.add(slot);
    this.update(others);
    this.requestFrame();
  }

  private followScreen(entries: readonly IntersectionObserverEntry[]): void {
    for (const { target, isIntersecting } of entries) {
      if (isIntersecting) this.nearScreen.add(target);
      else this.nearScreen.delete(target);
    }
    this.hasFollowedScreen = true;
    this.followCaret();
    this.update(entries.map(({ target }) => target as HTMLSlotElement));
  }

  /**
   * Call when the selection has changed. The browser forgets a caret in an empty line that it skips, and puts the next
   * key elsewhere. Nor do the keys that it answers itself, as Tab, End or Page Down, find a way into what it skips.
   */
  followCaret(): void {
    if (!this.shadow) return;
    const selection = document.getSelection();
    const left = this.nearCaret;
    this.nearCaret = [...this.slots.slice(0, 1), ...this.slots.slice(-1)];
    for (const node of [selection?.anchorNode, selection?.focusNode]) {
      const slot = this.findMember(node)?.assignedSlot;
      const index = slot ? this.slots.indexOf(slot) : -1;
      if (index >= 0) this.nearCaret.push(...this.slots.slice(Math.max(0, index - 1), index + 2));
    }
    this.update([...new Set([...left, ...this.nearCaret])]);
  }

  private findMember(node: Node | null | undefined): Member | null {
    let member = node;
    while (member && member.parentNode !== this.container) member = member.parentNode;
    return (member as Member | null | undefined) ?? null;
  }

  /** In turns of writing and reading, or the browser would lay the page out for each of them. */
  private update(slots: readonly HTMLSlotElement[]): void {
    const [near, far] = partition(slots, (slot) => this.nearScreen.has(slot) || this.nearCaret.includes(slot));
    for (const slot of near) {
      slot.classList.remove(FAR, SKIPPED);
      this.unmeasured.delete(slot);
    }
    // One of hidden blocks takes no room, and lets the margins beside it join.
    const left = far.filter((slot) => !slot.classList.contains(FAR) && slot.assignedElements().some(isShown));
    for (const slot of left) slot.classList.add(FAR);
    this.layOut(left);
  }

  /** Reads only after all writes, which lays the page out once. */
  private layOut(slots: readonly HTMLSlotElement[]): void {
    for (const slot of slots) {
      slot.classList.remove(SKIPPED);
      this.unmeasured.delete(slot);
    }
    const looks = slots.map((slot) => {
      const own = slot.assignedElements().filter(isShown);
      const above = getOverlap(this.findNext(slot, -1), own[0]);
      const below = getOverlap(own.at(-1), this.findNext(slot, 1));
      return `--overlaps: ${above} ${below}; --shown-blocks: ${own.length}`;
    });
    slots.forEach((slot, index) => (slot.style.cssText = looks[index] ?? ""));
    this.measured.push(...slots);
    if (slots.length > 0) this.requestFrame();
  }

  /** The shown block after or before the stretch. */
  private findNext(slot: HTMLSlotElement, step: 1 | -1): Element | undefined {
    for (let index = this.slots.indexOf(slot) + step; this.slots[index]; index += step) {
      const members = this.slots[index]?.assignedElements() ?? [];
      const found = step > 0 ? members.find(isShown) : members.findLast(isShown);
      if (found) return found;
    }
    return undefined;
  }

  private requestFrame(): void {
    if (this.isFrameRequested) return;
    this.isFrameRequested = true;
    requestAnimationFrame(() => {
      this.isFrameRequested = false;
      const measured = this.measured;
      this.measured = [];
      setTimeout(() => this.finishFrame(measured));
    });
  }

  private finishFrame(measured: readonly HTMLSlotElement[]): void {
    for (const slot of measured) slot.classList.toggle(SKIPPED, slot.classList.contains(FAR));
    // The browser wouldn't hold the view in a frame that also changes its margins.
    if (this.hasFollowedScreen && this.unmeasured.size > 0) this.requestFrame();
    else this.layOut([...this.unmeasured].slice(0, MEASURED_AT_ONCE));
    this.hasFollowedScreen = false;
  }
}

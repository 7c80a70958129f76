import type { ILevelsOptions, INumberingOptions } from "docx";
import { type ListDocBlock, MAX_LIST_LEVEL } from "../doc/DocData.ts";

const ORDERED = "number-numbering-reference";
const NUMBER_FORMATS = ["decimal", "lowerLetter", "lowerRoman"] as const;
const LEVELS = Array.from({ length: MAX_LIST_LEVEL }, (_each, level) => level);

export function inchesToTwips(inches: number): number {
  return Math.floor(72 * inches * 20);
}

function levelFrame(level: number) {
  const indent = { left: inchesToTwips(0.3 * (level + 1)), hanging: inchesToTwips(0.2) };
  return { level, alignment: "start", style: { paragraph: { indent } } } as const;
}

function numberLevel(level: number, start: number): ILevelsOptions {
  return { ...levelFrame(level), format: NUMBER_FORMATS[level % 3], text: `%${level + 1}. `, start };
}

function bulletLevels(bullets: string): ILevelsOptions[] {
  return LEVELS.map((level) => ({ ...levelFrame(level), format: "bullet", text: bullets[level % bullets.length] }));
}

/** The numbering definitions of one export. Every list of the note counts by itself. */
export class ListNumbering {
  readonly config: INumberingOptions["config"][number][] = [
    { reference: ORDERED, levels: LEVELS.map((level) => numberLevel(level, 1)) },
    { reference: "number-bullet-reference", levels: bulletLevels("•◦▪") },
    { reference: "checked-bullet-reference", levels: bulletLevels("☑") },
    { reference: "unchecked-bullet-reference", levels: bulletLevels("☐") },
  ];
  private readonly lists = new Map<string, { reference: string; instance: number }>();

  /** The numbering of an item's paragraph. Call it in document order. */
  numberingOf(containerKey: string, block: ListDocBlock): { reference: string; instance: number; level: number } {
    const { groupId, checkbox, ordered, start } = block;
    const level = Math.min(Math.max(Math.trunc(block.level) || 1, 1), MAX_LIST_LEVEL) - 1;
    // With the level in it, since a definition with a start of its own has only that one.
    const key = [containerKey, groupId, checkbox, ordered && level].join("-");
    let list = this.lists.get(key);
    if (!list) {
      const instance = this.lists.size + 1;
      const kind = checkbox === "checked" || checkbox === "unchecked" ? checkbox : "number";
      list = { instance, reference: ordered ? ORDERED : `${kind}-bullet-reference` };
      if (ordered && start > 0) {
        list.reference = `${ORDERED}-${instance}`;
        this.config.push({ reference: list.reference, levels: [numberLevel(level, Math.trunc(start))] });
      }
      this.lists.set(key, list);
    }
    if (ordered && start > 9) this.makeRoom(list.reference);
    return { ...list, level };
  }

  /** For numbers of two digits and more, whose words Word would move to its next tab stop. */
  private makeRoom(reference: string): void {
    const index = this.config.findIndex((each) => each.reference === reference);
    const levels = this.config[index]?.levels.map((level) => {
      const indent = { ...level.style?.paragraph?.indent, hanging: inchesToTwips(0.3) };
      return { ...level, style: { paragraph: { indent } } };
    });
    if (levels) this.config[index] = { reference, levels };
  }
}

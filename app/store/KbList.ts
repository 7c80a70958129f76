import type { BizEntity, KbEntity } from "../../sdk/index.ts";
import type { Text } from "../texts/intl.ts";

/** A group with this `share` is one that its members pay to read. */
const PAY_READ_SHARE = 100;

export interface BizEntry {
  biz: BizEntity;
  kbs: KbEntity[];
}

function byName(a: KbEntity, b: KbEntity): number {
  if (!a.name || !b.name) throw new Error(`kb name does not exists: ${JSON.stringify(a)}, ${JSON.stringify(b)}`);
  return a.name.localeCompare(b.name);
}

/** The user's knowledge bases, grouped and sorted by name. Never changed: a refresh builds a new one. */
export class KbList {
  readonly kbMap = new Map<string, KbEntity>();
  readonly bizMap = new Map<string, BizEntry>();
  /** Groups that belong to no team. */
  readonly personalGroups: KbEntity[] = [];
  readonly payReadKbs: KbEntity[] = [];
  readonly personalKb: KbEntity;

  constructor(bizs: BizEntity[], kbs: KbEntity[]) {
    if (kbs.length === 0) throw new Error("kb list is empty");
    for (const biz of bizs) this.bizMap.set(biz.bizGuid, { biz, kbs: [] });

    let personalKb: KbEntity | undefined;
    for (const kb of kbs) {
      this.kbMap.set(kb.kbGuid, kb);
      if (kb.type === "person") {
        if (personalKb) throw new Error("too many personal kb");
        personalKb = kb;
      } else if (kb.bizGuid) {
        const entry = this.bizMap.get(kb.bizGuid);
        if (!entry) throw new Error(`can not find biz: ${kb.bizGuid}, ${JSON.stringify(bizs)}`);
        entry.kbs.push(kb);
      } else if (kb.type === "group") {
        (kb.share === PAY_READ_SHARE ? this.payReadKbs : this.personalGroups).push(kb);
      } else {
        throw new Error(`unknown kb type: ${JSON.stringify(kb)}`);
      }
    }
    if (!personalKb) throw new Error("personal kb does not exists");
    this.personalKb = personalKb;

    this.payReadKbs.sort(byName);
    this.personalGroups.sort(byName);
    for (const entry of this.bizMap.values()) entry.kbs.sort(byName);
  }

  get bizs(): BizEntry[] {
    return [...this.bizMap.values()].sort((a, b) => a.biz.name.localeCompare(b.biz.name));
  }

  get personalKbOnly(): boolean {
    return this.kbMap.size === 1;
  }

  get groupCount(): number {
    return this.kbMap.size - 1;
  }

  getKb(kbGuid: string): KbEntity | undefined {
    return this.kbMap.get(kbGuid);
  }

  getKbName(text: Text, kbGuid: string): string | undefined {
    return kbGuid === this.personalKb.kbGuid ? text("common.personalNotes") : this.getKb(kbGuid)?.name;
  }
}

import { makeAutoObservable, observableRef } from "mobx";
import { z } from "zod";
import { KbEntity, type UserServices } from "../../../sdk/index.ts";
import { curLang } from "../../texts/language.ts";
import { validateMobile } from "../../uikit/inputs/contactRules.ts";
import { Authority } from "./Authority.ts";
import { inviteLink, kbInviteRecord } from "./KbInviteRecord.ts";

const MIN_NAME_LENGTH = 2;
const PRESELECTION = "default";

const recommendedGroup = z.object({
  name: z.string(),
  group_icon: z.string(),
  info: z.string(),
  folders: z.array(z.string()).default([]),
});
const bizTypeData = z.object({
  /** By industry, the keys of the groups recommended for it. */
  industryRecGroups: z.record(z.string(), z.array(z.string())),
  groups: z.record(z.string(), recommendedGroup),
});

type BizTypeData = z.output<typeof bizTypeData>;
type Typed = Pick<TeamCreation, "name" | "phone">;

/** The three steps to a new team. What a failed step has created is used by the next try, not created again. */
export class TeamCreation {
  step: 0 | 1 | 2 = 0;
  name = "";
  phone = "";
  errorField: "teamName" | "teamTel" | undefined = undefined;
  industry = "industry_1";
  groupKey: string | undefined = undefined;
  bizGuid = "";
  kb: KbEntity | undefined = undefined;
  link = "";
  private data: BizTypeData = { industryRecGroups: {}, groups: {} };

  constructor(private readonly user: UserServices) {
    makeAutoObservable<this, "user">(this, { user: false, kb: observableRef });
  }

  get industries(): string[] {
    return Object.keys(this.data.industryRecGroups).filter((key) => key !== PRESELECTION);
  }

  get recommended(): { key: string; name: string }[] {
    const { industryRecGroups, groups } = this.data;
    return (industryRecGroups[this.industry] ?? []).flatMap((key) =>
      groups[key] ? { key, name: groups[key].name } : [],
    );
  }

  type(typed: Partial<Typed>): void {
    this.update({ ...typed, errorField: undefined });
  }

  chooseIndustry(industry: string): void {
    this.update({ industry, groupKey: this.data.industryRecGroups[industry]?.[0] });
  }

  update(changes: Partial<TeamCreation>): void {
    Object.assign(this, changes);
  }

  next(): Promise<void> {
    return this.step === 0 ? this.readIndustries() : this.create();
  }

  private async readIndustries(): Promise<void> {
    if (this.name.length < MIN_NAME_LENGTH) return this.update({ errorField: "teamName" });
    if (!validateMobile(this.phone)) return this.update({ errorField: "teamTel" });
    this.offer(bizTypeData.parse(await this.user.bizApi.getBizTypeData(location.origin, curLang())));
  }

  private offer(data: BizTypeData): void {
    this.data = data;
    this.groupKey = data.industryRecGroups[PRESELECTION]?.[0];
    this.step = 1;
  }

  private async create(): Promise<void> {
    const { bizApi, kbApi, account } = this.user;
    if (!this.bizGuid) {
      const { bizGuid } = await bizApi.createBiz(this.name, this.phone, this.industry.replaceAll(/\D/g, ""));
      this.update({ bizGuid });
    }
    const group = this.data.groups[this.groupKey ?? ""];
    if (!group) return;
    const extra = { icon: group.group_icon, note: group.info, folders: group.folders };
    const kb = this.kb ?? KbEntity.fromPlain(await bizApi.createKb(this.bizGuid, group.name, true, false, extra));
    this.update({ kb });
    const invite = kbInviteRecord.parse(await kbApi.inviteKb(kb.kbGuid, Authority.group.defaultCode, true));
    this.update({ link: inviteLink(account, invite), step: 2 });
  }
}

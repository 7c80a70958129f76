import { makeAutoObservable, observableRef, runInAction } from "mobx";
import {
  CUSTOMIZED_TEMPLATE_KEY,
  STARRED_TEMPLATE_KEY,
  type TemplateEntity,
  type TemplatesMap,
  type UserServices,
} from "../../../sdk/index.ts";
import type { AppStore } from "../../store/AppStore.ts";
import type { MessageId } from "../../texts/AppMessages.ts";
import { formatText } from "../../texts/intl.ts";
import { curLangToI18n } from "../../texts/language.ts";
import { toastOnError } from "../../uikit/notices/toast.ts";
import { deleteTemplate, starTemplate } from "./templateActions.ts";
import { findMark, isCategoryOfLanguage, sortTemplates, type TemplateMark } from "./templateRules.ts";

interface TemplateCategory {
  key: string;
  title: string;
  /** The number of its templates. */
  detail: string;
}

/** An opening starts from what the last one saw, which is all that it has without a network. */
const lastMaps = new WeakMap<UserServices, TemplatesMap>();

/** A failure is shown, and gives undefined. */
function orToast<Result>(work: Promise<Result>, failureId: MessageId): Promise<Result | undefined> {
  toastOnError(work, failureId);
  return work.catch(() => undefined);
}

/** What one opening of the templates dialog shows and has selected. */
export class TemplateGallery {
  map: TemplatesMap;
  userTemplates: readonly TemplateMark[] = [];
  keyword = "";
  categoryKey: string = CUSTOMIZED_TEMPLATE_KEY;
  loading = true;
  private selection: TemplateEntity | undefined = undefined;
  private hadStarsBeforeSearch = false;
  private lastRequest = 0;
  private readonly user: UserServices;

  constructor(private readonly store: AppStore) {
    this.user = store.requireUser();
    this.map = lastMaps.get(this.user) ?? { templates: {}, customTemplates: [] };
    makeAutoObservable<this, "selection" | "user" | "store">(
      this,
      { map: observableRef, userTemplates: observableRef, selection: observableRef, user: false, store: false },
      { autoBind: true },
    );
  }

  /** The templates by category, in the order of the chips. */
  private get lists(): Map<string, TemplateEntity[]> {
    const { templates, customTemplates } = this.map;
    const common = Object.entries(templates).filter(([name]) => isCategoryOfLanguage(name, curLangToI18n()));
    const starred = [...common.flatMap(([, list]) => list), ...customTemplates].filter(this.isStarred);
    return new Map([
      [STARRED_TEMPLATE_KEY, [...new Map(starred.map((each) => [each.templateGuid, each])).values()]],
      [CUSTOMIZED_TEMPLATE_KEY, customTemplates],
      ...common,
    ]);
  }

  get categories(): TemplateCategory[] {
    const titles = new Map([
      [STARRED_TEMPLATE_KEY, formatText("template.category.starred")],
      [CUSTOMIZED_TEMPLATE_KEY, formatText("template.category.customized")],
    ]);
    return [...this.lists]
      .filter(
        ([key, list]) => key !== STARRED_TEMPLATE_KEY || list.length > 0 || (this.keyword && this.hadStarsBeforeSearch),
      )
      .map(([key, list]) => ({ key, title: titles.get(key) ?? key, detail: String(list.length) }));
  }

  get templates(): TemplateEntity[] {
    return sortTemplates(this.lists.get(this.categoryKey) ?? [], this.userTemplates);
  }

  get selectedTemplate(): TemplateEntity | undefined {
    return this.selection;
  }

  isStarred(template: TemplateEntity): boolean {
    return Boolean(findMark(this.userTemplates, template)?.isStar);
  }

  select(template: TemplateEntity | undefined): void {
    this.selection = template;
  }

  showCategory(key: string): void {
    this.categoryKey = key;
    this.selection ??= this.templates[0];
  }

  async open(): Promise<void> {
    await Promise.all([this.loadMap(""), this.loadMarks()]);
    runInAction(() => {
      const { templates } = this.store;
      const editedGuid = templates.selectedTemplate?.templateGuid;
      templates.setSelectedTemplate(null);
      this.loading = false;
      this.selection = this.map.customTemplates.find(({ templateGuid }) => templateGuid === editedGuid);
      if (this.selection) this.showCategory(CUSTOMIZED_TEMPLATE_KEY);
      else this.showFirstFilled();
    });
  }

  async search(keyword: string): Promise<void> {
    if (!this.keyword) this.hadStarsBeforeSearch = Boolean(this.lists.get(STARRED_TEMPLATE_KEY)?.length);
    if (!(await this.loadMap(keyword))) return;
    this.select(undefined);
    this.showFirstFilled();
  }

  async exitSearch(): Promise<void> {
    // A search that is still under way must not arrive after its box was left.
    this.lastRequest++;
    if (this.keyword && (await this.loadMap(""))) this.showCategory(this.categoryKey);
  }

  async mark(template: TemplateEntity, star: boolean): Promise<void> {
    if (await starTemplate(this.store, template, star)) await this.loadMarks();
  }

  /** The selection goes to the template that takes its place. */
  async delete({ templateGuid }: TemplateEntity): Promise<void> {
    await deleteTemplate(this.store, templateGuid);
    const isOther = (template: TemplateEntity) => template.templateGuid !== templateGuid;
    const without = (map: TemplatesMap) => ({ ...map, customTemplates: map.customTemplates.filter(isOther) });
    lastMaps.set(this.user, without(lastMaps.get(this.user) ?? this.map));
    runInAction(() => {
      const place = this.templates.findIndex((template) => !isOther(template));
      this.map = without(this.map);
      this.selection = this.templates[Math.max(place, 0)] ?? this.templates.at(-1);
    });
  }

  private showFirstFilled(): void {
    const filled = [...this.lists].find(
      ([key, list]) => list.length > 0 && !(this.keyword && key === STARRED_TEMPLATE_KEY),
    );
    this.showCategory(filled?.[0] ?? CUSTOMIZED_TEMPLATE_KEY);
  }

  /** @returns false when it failed or was overtaken. */
  private async loadMap(keyword: string): Promise<boolean> {
    const { account, templateApi } = this.user;
    const request = keyword ? ++this.lastRequest : undefined;
    const answer = await orToast(templateApi.getKbTemplatesMap(account.kbGuid, keyword), "error.getCommonTemplates");
    if (!answer || (request && request !== this.lastRequest)) return false;
    const map = { templates: answer.templates ?? {}, customTemplates: answer.customTemplates ?? [] };
    if (!keyword) lastMaps.set(this.user, map);
    runInAction(() => {
      this.map = map;
      this.keyword = keyword;
    });
    return true;
  }

  private async loadMarks(): Promise<void> {
    const { account, templateApi } = this.user;
    const marks = await orToast(templateApi.getUserTemplates(account.kbGuid), "error.getUserTemplates");
    if (marks) runInAction(() => (this.userTemplates = marks));
  }
}

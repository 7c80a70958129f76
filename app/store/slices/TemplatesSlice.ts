import { makeAutoObservable, observableRef, runInAction } from "mobx";
import type { DocEntity, KbServices, TemplateEntity, UserServices } from "../../../sdk/index.ts";
import type { AppStore } from "../AppStore.ts";
import { curLangForTemplate } from "../../texts/language.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import type { StoreSlice } from "../StoreSlice.ts";
import { compareTemplateItems, type TemplateItem } from "./compareTemplateItems.ts";

interface EditingTemplateNote {
  note: DocEntity;
  /** The note from which the editing began. */
  fromDocGuid?: string;
}

export function defaultTemplatePicture(): string {
  return `${window.orvApp.getResourcesPath()}/images/svg/template-default-abstract.svg`;
}

async function toTemplateItems(
  { account, templateApi }: UserServices,
  templates: TemplateEntity[],
): Promise<TemplateItem[]> {
  const [pictured, marks] = await Promise.all([
    templateApi.getTemplatesAbstractImageUrl(templates),
    templateApi.getUserTemplates(account.kbGuid),
  ]);
  const items = pictured.map((template) => {
    const mark = marks.find(({ templateGuid }) => templateGuid === template.templateGuid);
    return {
      docId: template.templateGuid,
      name: template.title,
      token: "unused",
      thumbnailUrl: template.abstractImageUrl || defaultTemplatePicture(),
      isStarred: !!mark?.isStar,
      lastUsedDate: mark?.lastUsed || undefined,
      version: template.version,
    };
  });
  return items.sort(compareTemplateItems);
}

/** The note templates. They belong to the personal knowledge base, whichever one is current. */
export class TemplatesSlice implements StoreSlice {
  kbTemplates: readonly TemplateEntity[] = [];
  /** The same templates for the editor's chooser, in display order. */
  currentDocTemplates: readonly TemplateItem[] = [];
  /** The template that a template screen has picked for editing. */
  selectedTemplate: TemplateEntity | null = null;
  /** While set, the template editor covers the main layout. */
  editingTemplateNote: EditingTemplateNote | null = null;

  constructor(private readonly store: AppStore) {
    makeAutoObservable(this, { kbTemplates: observableRef, currentDocTemplates: observableRef }, { autoBind: true });
  }

  /** A failure empties both lists and reaches the caller. */
  async getKbTemplates(): Promise<void> {
    const { user } = this.store;
    if (!user) return;
    try {
      const templates = await user.templateApi.getKbTemplates(user.account.kbGuid, curLangForTemplate());
      const items = await toTemplateItems(user, templates);
      if (this.store.user !== user) return;
      runInAction(() => {
        this.resetKbTemplates();
        this.kbTemplates = templates;
        this.currentDocTemplates = items;
      });
    } catch (err) {
      if (this.store.user === user) this.resetKbTemplates();
      throw err;
    }
  }

  /** After a change of the templates or of the user's marks on them. */
  refresh(): void {
    logFailure(this.getKbTemplates(), "Failed to read the templates");
  }

  resetKbTemplates(): void {
    for (const { abstractImageUrl } of this.kbTemplates) if (abstractImageUrl) URL.revokeObjectURL(abstractImageUrl);
    this.kbTemplates = [];
    this.currentDocTemplates = [];
  }

  setSelectedTemplate(template: TemplateEntity | null): void {
    this.selectedTemplate = template;
  }

  setEditingTemplateNote(editing: EditingTemplateNote | null): void {
    this.editingTemplateNote = editing;
  }

  resetUser(): void {
    this.resetKbTemplates();
    this.selectedTemplate = null;
    this.editingTemplateNote = null;
  }

  /** The templates come from the server, so the knowledge base doesn't wait for them. */
  async loadKb({ kb }: KbServices): Promise<void> {
    logFailure(this.getKbTemplates(), `Failed get kb templates, kbGuid: ${kb.kbGuid}, kbName: ${kb.name}`);
  }
}

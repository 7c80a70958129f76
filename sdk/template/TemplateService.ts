import { isDrawableBlob } from "../../base/index.ts";
import { BaseInjectClass } from "../core/BaseInjectClass.ts";
import type { NewData } from "../data/DataEntity.ts";
import type { TemplateDraft, TemplateEntity, TemplatesMap } from "./TemplateEntity.ts";
import { TemplateServer } from "./TemplateServer.ts";

/** Servers give pictures no reliable type, and a browser recognises all but vector graphics by their content. */
async function asPicture(data: NewData["data"]): Promise<Blob> {
  const blob = new Blob([data]);
  const isSvg = /^\s*<(\?xml|svg)/.test(await blob.slice(0, 64).text());
  const drawing = blob.slice(0, blob.size, "image/svg+xml");
  return isSvg && (await isDrawableBlob(drawing)) ? drawing : blob;
}

/** Templates are read from the server each time; only their previews are kept. */
export class TemplateService extends BaseInjectClass {
  private readonly server = this.container.get(TemplateServer);
  private readonly dataService = this.container.get("data.service");

  readonly searchKbTemplates = this.server.searchKbTemplates.bind(this.server);
  readonly getKbCustomizedTemplates = this.server.getKbCustomizedTemplates.bind(this.server);
  readonly updateCustomizedTemplate = this.server.updateCustomizedTemplate.bind(this.server);
  readonly deleteCustomizedTemplate = this.server.deleteCustomizedTemplate.bind(this.server);

  async getKbTemplatesMap(kbGuid: string, keyword = ""): Promise<TemplatesMap> {
    if (keyword) return this.searchKbTemplates(kbGuid, keyword);
    return {
      templates: await this.server.getAllCommonTemplates(),
      customTemplates: await this.getKbCustomizedTemplates(kbGuid),
    };
  }

  /** The common templates of this language or knowledge base, and then its own. */
  async getKbTemplates(kbGuid: string, lang: string): Promise<TemplateEntity[]> {
    const { templates, customTemplates } = await this.getKbTemplatesMap(kbGuid);
    const common = Object.values(templates).flat();
    return [...common.filter((template) => template.kbGuid === kbGuid || template.lang === lang), ...customTemplates];
  }

  addCustomizedTemplate(template: TemplateDraft): Promise<TemplateEntity> {
    return this.server.addCustomizedTemplate({ ...template, isPublish: template.isPublish ?? true });
  }

  /** An object address of the preview, which the caller revokes; "" when the template has none. */
  async getAbstractImageUrl(
    kbGuid: string,
    templateGuid: string,
    docGuid?: string | null,
    abstractImage?: number,
  ): Promise<string> {
    const noteGuid = docGuid ?? templateGuid;
    const number = abstractImage ?? 0;
    const stored = await this.dataService.dataRepository.open(
      { kbGuid: templateGuid, docGuid: noteGuid },
      String(number),
    );
    const { data } = stored ?? (await this.getRemoteAbstractImage(kbGuid, templateGuid, noteGuid, number));
    const picture = await asPicture(data);
    return picture.size > 0 ? URL.createObjectURL(picture) : "";
  }

  /** The downloaded preview takes the place of all earlier ones of the template. */
  async getRemoteAbstractImage(
    kbGuid: string,
    templateGuid: string,
    docGuid: string,
    abstractImage: number,
  ): Promise<NewData> {
    const { dataRepository, dataServer } = this.dataService;
    await dataRepository.bulkDel({ kbGuid: templateGuid, docGuid });
    const preview = await dataServer.downloadTemplateAbstractImage(kbGuid, templateGuid, docGuid, abstractImage);
    await dataRepository.put(preview);
    return preview;
  }

  /** Sets `abstractImageUrl` in place. A preview that fails costs only its own picture. */
  async getTemplatesAbstractImageUrl(templates: TemplateEntity[]): Promise<TemplateEntity[]> {
    const addUrl = async (template: TemplateEntity) => {
      const { kbGuid, templateGuid, docGuid, abstractImage, title } = template;
      try {
        template.abstractImageUrl = await this.getAbstractImageUrl(kbGuid, templateGuid, docGuid, abstractImage);
      } catch (err) {
        const message = `can't get template abstract image, guid: ${templateGuid}, title: ${title}`;
        this.container.get("common.logger").error(message, { err });
      }
      return template;
    };
    return Promise.all(templates.map(addUrl));
  }
}

/*
 * Sends the template requests and returns the answers without storing them. TemplateService adds
 * the defaults and combines the common templates with a knowledge base's own.
 */
import { endpoints } from "../core/endpoints.ts";
import { ServerCalls } from "../core/ServerCalls.ts";
import type { TemplateDraft, TemplateEntity, TemplatesMap } from "./TemplateEntity.ts";

/** The account server's calls about templates. */
export class TemplateServer extends ServerCalls {
  async getAllCommonTemplates(): Promise<TemplatesMap["templates"]> {
    // An empty knowledge base and keyword make the search serve as the full list; the custom
    // templates in the answer are dropped.
    return (await this.searchKbTemplates("", "")).templates;
  }

  async searchKbTemplates(kbGuid: string, keyword = ""): Promise<TemplatesMap> {
    const { templates, customTemplates } = await this.http.request<Partial<TemplatesMap>>({
      url: endpoints.as.commonTemplates,
      method: "GET",
      urlParams: { kbGuid, keyword },
    });
    // Either part may be absent from the answer. Callers go through both without a check, so they
    // get an empty record or list instead.
    return { templates: templates ?? {}, customTemplates: customTemplates ?? [] };
  }

  getKbCustomizedTemplates(kbGuid: string): Promise<TemplateEntity[]> {
    return this.http.request({ url: endpoints.as.kbTemplates, method: "GET", urlParams: { kbGuid } });
  }

  /** The server takes the knowledge base from the body; the path's placeholder stays unfilled. */
  addCustomizedTemplate(template: TemplateDraft): Promise<TemplateEntity> {
    return this.http.request({ url: endpoints.as.kbTemplates, method: "POST", data: template });
  }

  updateCustomizedTemplate(template: TemplateDraft): Promise<unknown> {
    return this.http.request({ url: endpoints.as.updateTemplate, method: "PUT", data: template });
  }

  /**
   * The guid alone names the template; no knowledge base is sent.
   */
  deleteCustomizedTemplate(templateGuid: string): Promise<unknown> {
    return this.http.request({ url: endpoints.as.deleteKbTemplate, method: "DELETE", urlParams: { templateGuid } });
  }
}

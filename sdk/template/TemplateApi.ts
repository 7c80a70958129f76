/*
 * Hands pages a flat set of functions that belong to two services, one for templates and one for
 * the user's marks. It adds no logic of its own. The two service fields must stay above the
 * others, whose initialisers read them.
 */
import { BaseInjectClass } from "../core/BaseInjectClass.ts";

/** Templates and the user's marks on them, for pages. */
export class TemplateApi extends BaseInjectClass {
  private readonly templates = this.container.get("template.service");
  private readonly marks = this.container.get("user.template.service");

  /**
   * Bound because the method uses `this`, which would otherwise be the api object.
   */
  readonly getKbTemplatesMap = this.templates.getKbTemplatesMap.bind(this.templates);
  readonly getKbTemplates = this.templates.getKbTemplates.bind(this.templates);
  readonly getAbstractImageUrl = this.templates.getAbstractImageUrl.bind(this.templates);
  readonly getTemplatesAbstractImageUrl = this.templates.getTemplatesAbstractImageUrl.bind(this.templates);
  readonly addCustomizedTemplate = this.templates.addCustomizedTemplate.bind(this.templates);
  /**
   * This one and the next two are bound already, as fields of TemplateService.
   */
  readonly updateCustomizedTemplate = this.templates.updateCustomizedTemplate;
  readonly getKbCustomizedTemplates = this.templates.getKbCustomizedTemplates;
  readonly deleteCustomizedTemplate = this.templates.deleteCustomizedTemplate;

  readonly getUserTemplates = this.marks.getUserTemplates.bind(this.marks);
  readonly starTemplate = this.marks.starTemplate.bind(this.marks);
  readonly updateTemplateUsedDate = this.marks.updateTemplateUsedDate.bind(this.marks);
}

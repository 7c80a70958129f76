import type { TemplateEntity, UserTemplateEntity } from "../../../sdk/index.ts";

export type TemplateMark = Pick<UserTemplateEntity, "templateGuid" | "isStar" | "lastUsed">;

/** Only these can be edited and deleted. */
export function isCustomTemplate({ docGuid, templateGuid }: TemplateEntity): boolean {
  return !docGuid || docGuid === templateGuid;
}

export function findMark(marks: readonly TemplateMark[], template: TemplateEntity): TemplateMark | undefined {
  return marks.find(({ templateGuid }) => templateGuid === template.templateGuid);
}

/** Servers name their categories in Chinese or in English, and say no more about their language. */
export function isCategoryOfLanguage(name: string, lang: string): boolean {
  return /[a-z]/i.test(name) !== lang.startsWith("zh");
}

/** The starred ones, then those with another mark, each by their last use; then the rest, newest version first. */
export function sortTemplates(templates: readonly TemplateEntity[], marks: readonly TemplateMark[]): TemplateEntity[] {
  return templates.toSorted((a, b) => {
    const [ofA, ofB] = [findMark(marks, a), findMark(marks, b)];
    if (ofA && ofB) return Number(!!ofB.isStar) - Number(!!ofA.isStar) || ofB.lastUsed - ofA.lastUsed;
    return Number(!!ofB) - Number(!!ofA) || b.version - a.version;
  });
}

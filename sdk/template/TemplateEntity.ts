/** The groups that the gallery adds to the server's. */
export const STARRED_TEMPLATE_KEY = "STARRED_TEMPLATE_KEY";
export const CUSTOMIZED_TEMPLATE_KEY = "CUSTOMIZED_TEMPLATE_KEY";

/** A ready-made note, as the account server describes it. */
export interface TemplateEntity {
  templateGuid: string;
  kbGuid: string;
  title: string;
  /** Its group. */
  category: string;
  version: number;
  created: number;
  pos: number;
  isTeam?: number;
  isPublish?: number | boolean;
  /** The note that holds its content. */
  docGuid?: string | null;
  /** Language of a common template. */
  lang?: string;
  creatorGuid?: string;
  bizGuid?: string | null;
  description?: string;
  /** Number of the current preview picture. */
  abstractImage?: number;
  /** Filled on the page: an object address of the preview. */
  abstractImageUrl?: string;
}

/** What a page sends to save or rename a template of its own. */
export interface TemplateDraft extends Partial<Omit<TemplateEntity, "isTeam">> {
  isTeam?: number | boolean;
  /** The document as JSON. */
  templateData?: string;
}

export interface TemplatesMap {
  /** The common templates by group. */
  templates: Record<string, TemplateEntity[]>;
  customTemplates: TemplateEntity[];
}

export interface DocTemplate {
  docId: string;
  name: string;
  thumbnailUrl?: string;
  isStarred?: boolean;
  isCustom?: boolean;
}

/** Which of the two cards after the templates show, and with which pictures. */
interface TemplateOperators {
  showCreateTemplate?: boolean;
  showChooseTemplate?: boolean;
  createTemplateImageSrc?: string;
  chooseTemplateImageSrc?: string;
}

/** The row of templates that an empty note offers. */
export interface DocTemplatesOptions {
  /** In display order. Those that don't fit into the row are left out. */
  templates?: readonly DocTemplate[];
  hideTemplates?: boolean;
  hideWhenReadOnly?: boolean;
  customizedMarkText?: string;
  placeHolderImageSrc?: string;
  /** The names get tooltips. */
  showTemplateTitleAttr?: boolean;
  /** Each card that it asks for takes a template's place. Without it both show, and take none. */
  showTemplateOperator?: (cardsPerRow: number, firstCard: HTMLElement) => TemplateOperators;
}

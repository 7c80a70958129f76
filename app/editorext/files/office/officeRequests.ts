// What a page asks of the frame that reads office files for it.

export const OFFICE_KINDS = ["docx", "xls", "xlsx", "pptx"] as const;
export type OfficeKind = (typeof OFFICE_KINDS)[number];

export interface OfficeRequest {
  kind: OfficeKind;
  bytes: Blob;
}

/** The content of a page, or why there is none. */
export type OfficeAnswer = { markup: string } | { failure: string };

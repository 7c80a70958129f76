/** What a page's progress function is told of an export. 1 to 100 are the percent written; negative codes end it. */
export const ExportProgressCode = { Started: 0, NoteLoaded: 10, Done: -1, Failed: -2, Cancelled: -3 } as const;

export const FILE_REFUSED = "orv-editor-file-refused";

/** The worker's message to the pages: the editing service will never take a file that a note already shows. */
export interface FileRefusal {
  type: typeof FILE_REFUSED;
  kbGuid: string;
  docGuid: string;
  /** Else its type is forbidden. */
  isTooLarge: boolean;
}

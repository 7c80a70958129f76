import { closeSnackbar } from "../../uikit/notices/bus.ts";

/** The key of the notice that offers to undo a note's conversion to lite Markdown. */
export function getSnackbarKey(docGuid: string): string {
  return `snackbar.successfullyUpgraded_${docGuid}`;
}

export function closeCancelUpgradeSnackbar(note: { docGuid: string }): void {
  closeSnackbar(getSnackbarKey(note.docGuid));
}

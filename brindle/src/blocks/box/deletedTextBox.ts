import type { BoxClass } from "./BoxClass.ts";
import { asText } from "./storedFields.ts";

/** Text that a version has deleted. It shows in the history, and takes up no offset. */
export const deletedTextBox: BoxClass = {
  createNode: (_editor, { text }) => ({ children: [{ type: "text", text: asText(text) }] }),
};

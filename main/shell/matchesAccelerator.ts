import { commandKeyOf } from "../../base/index.ts";

export type KeyPress = Pick<KeyboardEvent, "key" | "code" | "ctrlKey" | "metaKey" | "altKey" | "shiftKey">;

/** Whether a key press is an accelerator such as "CmdOrCtrl+R". */
export function matchesAccelerator(press: KeyPress, accelerator: string, isMac: boolean): boolean {
  const parts = accelerator.replace("CmdOrCtrl", isMac ? "Command" : "Ctrl").split("+");
  const key = parts.pop() ?? "";
  return (
    press.ctrlKey === parts.includes("Ctrl") &&
    press.metaKey === parts.includes("Command") &&
    press.altKey === parts.includes("Alt") &&
    press.shiftKey === parts.includes("Shift") &&
    commandKeyOf(press).toLowerCase() === key.toLowerCase()
  );
}

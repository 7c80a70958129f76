import type { MessageId } from "../../texts/AppMessages.ts";

const MIN_PASSWORD_LENGTH = 6;

export type GroupCertValues = Record<"oldPassword" | "password" | "confirmPassword" | "hint", string>;

export interface GroupCertProblem {
  field: keyof GroupCertValues;
  textId: MessageId;
}

/** The first thing that is wrong with what was typed. A first password has no old one. */
export function checkGroupCert(values: GroupCertValues, isInit: boolean): GroupCertProblem | undefined {
  const { oldPassword, password, confirmPassword } = values;
  if (!isInit && !oldPassword.trim()) return { field: "oldPassword", textId: "error.oldPassword.empty" };
  if (password.trim().length < MIN_PASSWORD_LENGTH) return { field: "password", textId: "error.password.length" };
  if (password !== confirmPassword) return { field: "confirmPassword", textId: "error.password.notSame" };
  return undefined;
}

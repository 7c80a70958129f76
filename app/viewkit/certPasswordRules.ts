import type { MessageId } from "../texts/AppMessages.ts";

export function isCertPassword(text: string): boolean {
  return /^\S{6,}$/.test(text);
}

/** What speaks against a new certificate password, which was typed twice. */
export function findCertPasswordFault(password: string, again: string, oldPassword?: string): MessageId | undefined {
  if (/\s/.test(again)) return "error.password.notSpace";
  if (again === "") return "error.password.notNull";
  if (again !== password) return "error.password.notSame";
  if (!isCertPassword(again)) return "error.password.minLength";
  return again === oldPassword ? "error.password.same" : undefined;
}

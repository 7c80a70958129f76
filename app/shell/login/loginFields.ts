import type { MessageId } from "../../texts/AppMessages.ts";

const MIN_PASSWORD_LENGTH = 6;

export type LoginType = "login" | "signUp";
/** What the form is for: its type, unless it signs in at a private server. */
export type LoginMode = LoginType | "privateServer";

export interface LoginFields {
  userId: string;
  password: string;
  /** The confirmation of a new password. */
  password2: string;
  serverUrl: string;
}

export type LoginFieldName = keyof LoginFields;

export interface FieldProblem {
  textId: MessageId;
  /** "passwords" marks the password and its confirmation. */
  field: LoginFieldName | "passwords";
}

/** The fields that the form shows in each mode, from top to bottom. All of them must be filled. */
export const fieldsOfMode: Record<LoginMode, LoginFieldName[]> = {
  login: ["userId", "password"],
  signUp: ["userId", "password", "password2"],
  privateServer: ["userId", "password", "serverUrl"],
};

/** The first thing that is wrong with what was typed. */
export function checkLoginFields(fields: LoginFields, mode: LoginMode): FieldProblem | undefined {
  if (!fields.userId.trim()) return { textId: "login.noUserId", field: "userId" };
  if (!fields.password) return { textId: "login.noPassword", field: "password" };
  if (fields.password.length < MIN_PASSWORD_LENGTH) return { textId: "error.passwordTooShort", field: "passwords" };
  if (mode === "privateServer" && !fields.serverUrl.trim()) return { textId: "login.noServerUrl", field: "serverUrl" };
  if (mode !== "signUp") return undefined;
  if (!fields.password2) return { textId: "login.noConfirmPassword", field: "password2" };
  if (fields.password2 !== fields.password) return { textId: "login.passwordMismatch", field: "passwords" };
  return undefined;
}

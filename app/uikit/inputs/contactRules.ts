import type { AccountEntity } from "../../../sdk/index.ts";

export function validateEmail(text: string): boolean {
  const [name = "", domain = "", ...more] = text.split("@");
  // In two steps: one pattern with the domain's dot in its middle would backtrack on long input.
  return (
    more.length === 0 && /^\w+(?:[-+.]\w+)*$/.test(name) && /^\w+(?:[-.]\w+)*$/.test(domain) && domain.includes(".")
  );
}

/** A number with its country code, or one of mainland China, which needs none. */
export function validateMobile(text: string): boolean {
  return /^(?:\+\d{1,3}-\d{3,13}|1\d{10})$/.test(text);
}

/** The area code that stands for "the number is typed in full". */
export const NO_AREA_CODE = "-1";

export function withAreaCode(code: string, number: string): string {
  return code === NO_AREA_CODE || code === "+86" ? number : `${code}-${number}`;
}

/** An account made by an outside sign-in has such an address until its user sets a real one. */
export function isPlaceholderEmail(email: string | undefined): boolean {
  return email?.startsWith("#") ?? false;
}

/** Where the account can receive a verification code. */
export function verifiedChannels({ email, emailVerify, mobile, mobileVerify }: AccountEntity): ("email" | "mobile")[] {
  return [
    ...(email && emailVerify ? (["email"] as const) : []),
    ...(mobile && mobileVerify ? (["mobile"] as const) : []),
  ];
}

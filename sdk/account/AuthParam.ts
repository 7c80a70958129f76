/** Further fields of a sign-in or sign-up request. A captcha needs its id and its text. */
export interface AuthOptions {
  frontLang?: string;
  captchaId?: string;
  captcha?: string;
  [field: string]: unknown;
}

/** What a sign-in with a password needs, checked before anything is sent. */
export class AuthParam {
  constructor(
    readonly userId: string,
    readonly password: string,
    readonly serverUrl: string,
    readonly options: AuthOptions,
  ) {
    if (!userId) throw new Error("invalid user id, authParam");
    if (!password) throw new Error("invalid password, authParam");
    // Anything else would be read as a path of the page's own origin, and the password would go there.
    if (!/^https?:\/\//i.test(serverUrl)) throw new Error("invalid server url, authParam");
    if (Boolean(options.captchaId) !== Boolean(options.captcha)) throw new Error("invalid captcha, authParam");
  }
}

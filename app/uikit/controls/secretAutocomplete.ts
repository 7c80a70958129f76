/**
 * The `autocomplete` of a password that isn't the account's. With "off", browsers fill that one in all the same, and offer
 * to save the typed one in its place. Firefox doesn't know "one-time-code". With "new-password", Chromium still offers.
 */
export const SECRET_AUTOCOMPLETE = CSS.supports("-moz-appearance", "none") ? "new-password" : "one-time-code";

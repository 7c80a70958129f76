import type { ReactNode } from "react";
import { createIntl, createIntlCache, type IntlShape } from "react-intl";
import { AppMessages, type MessageId } from "./AppMessages.ts";
import { matchLang } from "./language.ts";

type TextValues = Record<string, string | number>;
export type MessageValues = Record<string, ReactNode>;

/** Looks a text up by its id and fills its placeholders. */
export type Text = (id: MessageId, values?: TextValues) => string;

/** The window-wide formatter, for code outside components. */
export const intl: IntlShape = createIntl({ locale: "en-US", messages: AppMessages[matchLang()] }, createIntlCache());

/** Without this, a text such as "<Untitled Note>" is parsed as markup and reported as broken. */
export const plainTextOptions = { ignoreTag: true };

export function textOf(formatter: IntlShape): Text {
  return (id, values) => formatter.formatMessage({ id }, values, plainTextOptions);
}

/** A text of the page's language, for code outside components. Components call `useText`. */
export const formatText: Text = textOf(intl);

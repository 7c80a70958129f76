import { type ReactNode, useLayoutEffect } from "react";
import { type IntlConfig, IntlProvider, ReactIntlErrorCode } from "react-intl";
import { Logger } from "../../base/index.ts";
import { AppMessages } from "./AppMessages.ts";
import { curLangToI18n, matchLang } from "./language.ts";

const handleIntlProviderError: IntlConfig["onError"] = (err) => {
  // "cn" and "tw" name no locale of the platform, which it reports each time.
  if (err.code !== ReactIntlErrorCode.MISSING_DATA) Logger.error("handleIntlProviderError", { err });
};

/** Gives a page its language, its messages and its first title. */
export function MessageProvider({ children }: { children: ReactNode }) {
  const language = matchLang();
  const messages = AppMessages[language];
  useLayoutEffect(() => {
    document.title = messages["app.name"];
    // The browser picks the Simplified or Traditional forms of a glyph by this attribute.
    document.documentElement.lang = curLangToI18n();
  }, [messages]);
  return (
    <IntlProvider locale={language} messages={messages} onError={handleIntlProviderError}>
      {children}
    </IntlProvider>
  );
}

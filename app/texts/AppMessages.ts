import type { LanguageCode } from "./language.ts";
import { cn } from "./messages/cn.ts";
import { en } from "./messages/en.ts";
import { tw } from "./messages/tw.ts";

const productName = { "app.name": "Orvella" };

export type MessageId = keyof typeof en | keyof typeof productName;

/** The complete message table of each language. */
export const AppMessages: Record<LanguageCode, Record<MessageId, string>> = {
  en: { ...en, ...productName },
  cn: { ...cn, ...productName },
  tw: { ...tw, ...productName },
};

/** For ids that are put together at run time, such as "folder." and a folder's name. */
export function isMessageId(id: string): id is MessageId {
  return Object.hasOwn(AppMessages.en, id);
}

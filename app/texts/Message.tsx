import { useIntl } from "react-intl";
import type { MessageId } from "./AppMessages.ts";
import { type MessageValues, plainTextOptions } from "./intl.ts";

/** A message as content. Unlike `useText`, its values may be elements: a link, a button. */
export function Message({ id, values }: { id: MessageId; values?: MessageValues }) {
  return <>{useIntl().formatMessage({ id }, values, plainTextOptions)}</>;
}

import { toErrorMessage } from "../../../base/index.ts";
import { Code, OrvSdkError, ServerCode } from "../../../sdk/index.ts";
import type { MessageId } from "../../texts/AppMessages.ts";
import { formatText } from "../../texts/intl.ts";

const COMMON_TEXTS: Record<number, MessageId> = {
  [ServerCode.Password]: "error.invalidPassword",
  [Code.Network]: "error.networkError",
};

/** The text that `known` has for the failure's code, else `otherId` around its message, else the bare message. */
export function describeFailure(failure: unknown, otherId?: MessageId, known: Record<number, MessageId> = {}): string {
  const code = failure instanceof OrvSdkError ? failure.code : 0;
  const message = toErrorMessage(failure);
  const id = known[code] ?? COMMON_TEXTS[code] ?? otherId;
  return id ? formatText(id, { message }) : message;
}

import { toErrorMessage } from "../../../base/index.ts";
import { Code, Extern, OrvSdkError, ServerCode, ServerExtern } from "../../../sdk/index.ts";
import type { MessageId } from "../../texts/AppMessages.ts";
import { formatText } from "../../texts/intl.ts";

type TextsByCode = Record<number, MessageId>;

/** Why something failed, whatever the person was doing. The messages of the failures themselves are in English. */
const REASONS: TextsByCode = {
  [Code.LimitError]: "error.tooLarge",
  [Code.Network]: "error.networkError",
  [ServerCode.Permission]: "error.noPermission",
  [ServerCode.NotExistError]: "error.missing",
};

/** The same for the codes that mean something only with their kind, first of all those without any. */
const REASONS_BY_KIND: Record<string, TextsByCode> = {
  "": { [Code.Forbidden]: "error.noPermission", [Code.NotFound]: "error.missing" },
  [Extern.Encrypt]: {
    [Code.AuthError]: "error.invalidPassword",
    [Code.NotFound]: "error.certNotFound",
    [Code.Conflict]: "error.textLocked",
  },
  [Extern.Exists]: { [Code.Forbidden]: "folder.duplicationOfName" },
  [Extern.Sync]: { [Code.Forbidden]: "error.changeFolder.syncing" },
  [Extern.TooLarge]: { [Code.InvalidParams]: "error.largerThan" },
  [ServerExtern.NoAccount]: { [ServerCode.NotExistError]: "error.noAccount" },
  [ServerExtern.RateLimit]: { [ServerCode.TooOften]: "error.tooManyLogins" },
};

/**
 * The text that `known` has for the failure's code, else `otherId` around its reason, else the bare reason. That is in
 * the person's language where there is a text for it, or else the failure's own message.
 */
export function describeFailure(failure: unknown, otherId?: MessageId, known: TextsByCode = {}): string {
  const { code, extern, data } = failure instanceof OrvSdkError ? failure : { code: 0, extern: "", data: undefined };
  const fullText = known[code] ?? (code === ServerCode.Password ? "error.invalidPassword" : undefined);
  if (fullText) return formatText(fullText);

  const reason = REASONS_BY_KIND[extern]?.[code] ?? REASONS[code];
  const ownMessage = toErrorMessage(failure);
  const size = Number(data) / 1024 ** 2;
  const message = reason ? formatText(reason, { message: ownMessage, size }) : ownMessage;
  return otherId ? formatText(otherId, { message }) : message;
}

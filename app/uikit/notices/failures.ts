import { describeFailure } from "./describeFailure.ts";
import { toast } from "./toast.ts";

/** Refusals of the account server that the account's screens have words for. */
export const Refusal = {
  InvalidMobile: 322,
  InvalidCode: 366,
  UserExists: 31000,
  OnlySignInMethod: 36010,
} as const;

export function toastFailure(...description: Parameters<typeof describeFailure>): void {
  void toast.error(describeFailure(...description));
}

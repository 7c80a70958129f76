import { Logger } from "../../../base/index.ts";

/** Lets work run on its own; a failure is logged with this message and not shown to the user. */
export function logFailure(work: Promise<unknown>, message: string): void {
  work.catch((err: unknown) => Logger.error(message, { err }));
}

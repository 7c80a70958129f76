import { toErrorMessage } from "../../base/index.ts";
import type { MainContext } from "../start/MainContext.ts";
import type { IpcErrorResult } from "../bridge/IpcErrorResult.ts";
import type { ShellWindow } from "../shell/Shell.ts";

type Handler<Args extends unknown[]> = (sender: ShellWindow | undefined, ...args: Args) => unknown;

function reportFailure({ log }: MainContext, channel: string, failure: unknown): IpcErrorResult {
  log.error(`${channel} failed: `, failure);
  const { code, externCode, isNetworkError, networkStatus, stack } = (failure ?? {}) as IpcErrorResult["error"] & Error;
  const message = toErrorMessage(failure);
  return { error: { code, message, externCode, sourceStack: stack ?? "", isNetworkError, networkStatus } };
}

/** Registers the one handler of a request channel. A failure is logged and answered as an `IpcErrorResult`. */
export function handleApi<Args extends unknown[]>(context: MainContext, channel: string, handler: Handler<Args>): void {
  context.shell.handle(channel, async (sender, args) => {
    try {
      return await handler(sender, ...(args as Args));
    } catch (failure) {
      return reportFailure(context, channel, failure);
    }
  });
}

/** The twin of `handleApi` for requests that block the page. The handler must not wait. */
export function handleApiSync<Args extends unknown[]>(
  context: MainContext,
  channel: string,
  handler: Handler<Args>,
): void {
  context.shell.handleSync(channel, (sender, args) => {
    try {
      return handler(sender, ...(args as Args));
    } catch (failure) {
      return reportFailure(context, channel, failure);
    }
  });
}

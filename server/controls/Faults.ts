import { setTimeout } from "node:timers/promises";
import { ApiError } from "../http/ApiError.ts";
import type { Call } from "../http/Call.ts";
import { Reply } from "../http/Reply.ts";

type Fault =
  | { kind: "delay"; ms: number }
  | { kind: "fail"; code?: number; extern?: string; status?: number }
  /** With `handled` the request takes effect and only its answer is lost. */
  | { kind: "drop"; handled: boolean };

interface Rule {
  /** The beginning of the paths that it applies to. */
  path: string;
  /** How many more requests it applies to; negative for all. */
  times: number;
  fault: Fault;
}

/** Trouble that tests order for the requests of one account, while other accounts go on undisturbed. */
export class Faults {
  private readonly rules = new Map<string, Rule[]>();

  /** @param stopping ends every delay when the server closes. */
  constructor(private readonly stopping: AbortSignal) {}

  add(account: string, rule: Rule): void {
    this.rules.set(account, [...(this.rules.get(account) ?? []), rule]);
  }

  reset(account: string): void {
    this.rules.delete(account);
  }

  async answer(account: string, call: Call, handle: () => Promise<Reply>): Promise<Reply> {
    const rule = this.rules.get(account)?.find(({ path, times }) => times !== 0 && call.path.startsWith(path));
    if (!rule) return handle();
    rule.times--;

    const { fault } = rule;
    if (fault.kind === "delay") {
      await setTimeout(fault.ms, undefined, { signal: this.stopping });
      return handle();
    }
    if (fault.kind === "fail") {
      if (fault.status) return Reply.status(fault.status);
      return Reply.failure(new ApiError(fault.code ?? 500, "Failure ordered by a test", fault.extern));
    }
    if (fault.handled) await handle();
    call.request.socket.destroy();
    return Reply.status(500);
  }
}

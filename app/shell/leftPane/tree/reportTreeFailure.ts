import { describeTreeFailure } from "../../../tools/places/describeTreeFailure.ts";
import { toast } from "../../../uikit/notices/toast.ts";

export function reportTreeFailure(err: unknown): void {
  void toast.error(describeTreeFailure(err));
}

/** Tells the user of a failure, and passes it on to whoever keeps what was typed. */
export function withReport(work: Promise<unknown>): Promise<unknown> {
  work.catch(reportTreeFailure);
  return work;
}

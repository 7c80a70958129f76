import { ConcurrentExecutor } from "../core/ConcurrentExecutor.ts";
import { OrvSdkError } from "../core/OrvSdkError.ts";

/** So many failures in a row are no longer the fault of single objects: the network or the server is gone. */
const MAX_FAILURES_IN_A_ROW = 16;

/**
 * Uploads the items in their order, `concurrency` at a time. One that fails doesn't hold up the others: the first
 * failure is thrown when all have had their turn, and no upload is still running by then.
 */
export async function uploadEach<Item>(
  items: Item[],
  concurrency: number,
  upload: (item: Item) => Promise<void>,
): Promise<void> {
  const failures: unknown[] = [];
  let failuresInARow = 0;
  let signedOut = false;

  const jobs = items.map((item) => async () => {
    if (signedOut || failuresInARow >= MAX_FAILURES_IN_A_ROW) return;
    try {
      await upload(item);
      failuresInARow = 0;
    } catch (error) {
      failuresInARow++;
      if (OrvSdkError.isAccountNotMatchError(error) || OrvSdkError.isPasswordError(error)) {
        signedOut = true;
        failures.unshift(error);
      } else failures.push(error);
    }
  });
  await new ConcurrentExecutor(jobs, concurrency).start();
  if (failures.length > 0) throw failures[0];
}

import { ConcurrentExecutor } from "../core/ConcurrentExecutor.ts";
import { Extern, OrvSdkError } from "../core/OrvSdkError.ts";

/** So many failures in a row are no longer the fault of single objects: the network or the server is gone. */
const MAX_FAILURES_IN_A_ROW = 16;

function isSignOut(error: unknown): boolean {
  return OrvSdkError.isAccountNotMatchError(error) || OrvSdkError.isPasswordError(error);
}

function isUnanswered(error: unknown): boolean {
  return OrvSdkError.isNetworkError(error) || (error instanceof OrvSdkError && error.extern === Extern.Network);
}

/**
 * Uploads the items in their order, `concurrency` at a time. One that fails holds up no other, and `upload` has told of it
 * by `RefusedUploads`. Only when there was no answer, or when they all fail, this fails too. No upload is still running then.
 */
export async function uploadEach<Item>(
  items: Item[],
  concurrency: number,
  upload: (item: Item) => Promise<void>,
): Promise<void> {
  const failures: unknown[] = [];
  let failuresInARow = 0;
  let isOver = false;

  const jobs = items.map((item) => async () => {
    if (isOver) return;
    try {
      await upload(item);
      failuresInARow = 0;
    } catch (error) {
      isOver ||= ++failuresInARow >= MAX_FAILURES_IN_A_ROW || isSignOut(error);
      if (isSignOut(error)) failures.unshift(error);
      else if (isOver || isUnanswered(error)) failures.push(error);
    }
  });
  await new ConcurrentExecutor(jobs, concurrency).start();
  if (failures.length > 0) throw failures[0];
}

/** The same for small items that go up in one request, and one by one only when the server doesn't take them like that. */
export async function uploadTogether<Item>(
  items: Item[],
  upload: (part: Item[]) => Promise<void>,
  tell: (item: Item, error: unknown) => Promise<void>,
): Promise<void> {
  if (items.length === 0) return;
  try {
    await upload(items);
  } catch (error) {
    if (isUnanswered(error) || isSignOut(error)) throw error;
    await uploadEach(items, 1, (item) => upload([item]).catch((cause: unknown) => tell(item, cause)));
  }
}

import { reaction } from "mobx";
import { useEffect, useEffectEvent, useReducer, useState } from "react";
import { Logger, toErrorMessage } from "../../../base/index.ts";
import { OrvSdkError } from "../../../sdk/index.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import type { NoteViewProps } from "../../viewkit/NoteViewProps.ts";
import { useRetries } from "../../viewkit/useRetries.ts";

/**
 * Runs `load` when the view opens, and again whenever the record tells of another body, which a sync or another window
 * may have brought, or the network is back without which that couldn't be read. Only a failure of the first load takes
 * the view's place.
 *
 * @returns Whether `load` has answered true.
 */
export function useStoredBody({ note, onLoadingChanged, onLoadError }: NoteViewProps, load: () => Promise<boolean>) {
  const store = useAppStore();
  const [isLoaded, setLoaded] = useState(false);
  const [failure, setFailure] = useState<Error>();
  const [tries, tryAgain] = useReducer((count: number) => count + 1, 0);
  const run = useEffectEvent((isCurrent: () => boolean) => {
    if (!isLoaded) onLoadingChanged?.(true);
    load().then(
      (hasBody) => {
        setFailure(undefined);
        if (hasBody) setLoaded(true);
      },
      (err: unknown) => {
        const error = err instanceof Error ? err : new Error(toErrorMessage(err));
        if (!isLoaded && isCurrent()) return onLoadError?.(error);
        Logger.error("Failed to read the note's body", { err });
        if (OrvSdkError.isNetworkError(err)) setFailure(error);
      },
    );
  });
  useRetries(failure, () => failure && tryAgain());
  useEffect(() => {
    let isCurrent = true;
    run(() => isCurrent);
    // A body that was protected elsewhere can only be read once the password is known.
    const stopWaiting = reaction(
      () => note.protected && store.getCertPassword(note.kbGuid),
      (password) => password && run(() => isCurrent),
    );
    return () => {
      isCurrent = false;
      stopWaiting();
    };
  }, [store, note.dataMd5, note.protected, note.kbGuid, tries]);
  return isLoaded;
}

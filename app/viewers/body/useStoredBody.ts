import { reaction } from "mobx";
import { useEffect, useEffectEvent, useState } from "react";
import { Logger, toErrorMessage } from "../../../base/index.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import type { NoteViewProps } from "../../viewkit/NoteViewProps.ts";

/**
 * Runs `load` when the view opens, and again whenever the record tells of another body, which a sync or another window
 * may have brought. Only a failure of the first load takes the view's place.
 *
 * @returns Whether `load` has answered true.
 */
export function useStoredBody({ note, onLoadingChanged, onLoadError }: NoteViewProps, load: () => Promise<boolean>) {
  const store = useAppStore();
  const [isLoaded, setLoaded] = useState(false);
  const run = useEffectEvent((isCurrent: () => boolean) => {
    if (!isLoaded) onLoadingChanged?.(true);
    load().then(
      (hasBody) => hasBody && setLoaded(true),
      (err: unknown) => {
        if (isLoaded || !isCurrent()) Logger.error("Failed to read the note's body", { err });
        else onLoadError?.(err instanceof Error ? err : new Error(toErrorMessage(err)));
      },
    );
  });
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
  }, [store, note.dataMd5, note.protected, note.kbGuid]);
  return isLoaded;
}

import { observable, runInAction } from "mobx";
import { observer } from "mobx-react-lite";
import { type ComponentType, createElement, useEffect } from "react";
import { delay, Logger, toErrorMessage } from "../../base/index.ts";
import { formatText } from "../texts/intl.ts";
import { toast } from "./notices/toast.ts";

const RETRY_MS = 3000;

/**
 * A component whose code is loaded when it is first drawn. In a browser without a network that takes until there is one,
 * where React's own `lazy` keeps the failure for good, and ends the whole page unless something catches it.
 * @param Waiting Stands in meanwhile, and says so when loading has failed. Without it a notice does.
 */
export function lazyComponent<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
  Waiting?: ComponentType<{ error?: Error }>,
) {
  const state = observable<{ Loaded?: ComponentType<Props>; error?: Error }>({}, {}, { deep: false });
  let loading: Promise<void> | undefined;

  async function loadAtLast(): Promise<void> {
    while (!state.Loaded) {
      try {
        const Loaded = await load();
        runInAction(() => (state.Loaded = Loaded));
      } catch (err) {
        Logger.warn("Failed to load a part of the application", { err });
        if (!state.error && !Waiting) void toast.error(formatText("error.networkError"));
        runInAction(() => (state.error ??= err instanceof Error ? err : new Error(toErrorMessage(err))));
        await delay(RETRY_MS);
      }
    }
  }

  return observer(function LazyComponent(props: Props) {
    useEffect(() => void (loading ??= loadAtLast()), []);
    const { Loaded, error } = state;
    return Loaded ? createElement(Loaded, props) : Waiting && createElement(Waiting, { error });
  });
}

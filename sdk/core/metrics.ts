import { sdkEnv } from "./sdkEnv.ts";

const SLOW_MS = 500;

type AsyncMethod = (...args: never[]) => Promise<unknown>;

/** Makes the named methods of an object print their durations while `sdkEnv.metricKey` asks for this key. */
export function metrics<Name extends string>(
  key: string,
  target: Record<NoInfer<Name>, AsyncMethod>,
  ...names: Name[]
): void {
  for (const name of names) {
    const method = target[name].bind(target);
    target[name] = (...args) => {
      const { metricKey } = sdkEnv();
      if (!metricKey || (metricKey !== "all" && !key.includes(metricKey))) return method(...args);
      const start = Date.now();
      return method(...args).finally(() => report(`${key}#${name}`, Date.now() - start));
    };
  }
}

function report(key: string, durationMs: number): void {
  const line = `metrics: ${new Date().toLocaleString()}, key: ${key}, time: ${durationMs}`;
  if (durationMs > SLOW_MS) console.warn(line);
  else console.info(line);
}

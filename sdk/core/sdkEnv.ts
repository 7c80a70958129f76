/** Switches that a developer sets by hand, as the global `sdkEnv` in the console of a page or of the worker. */
interface SdkEnv {
  /** The lowest level that is logged, in place of the account's. */
  logLevel?: string;
  /** "json" prints the records themselves. */
  logFormat?: string;
  /** "all", or a part of the keys whose durations are to be printed. */
  metricKey?: string;
}

export function sdkEnv(): SdkEnv {
  return (globalThis as { sdkEnv?: SdkEnv }).sdkEnv ?? {};
}

/** Account-level setting that exists while the worker runs a sync task. */
export const SYNCING_KEY = "sdk.syncing";

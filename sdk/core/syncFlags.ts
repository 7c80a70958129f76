/** Account-level setting that exists while the worker runs a sync task. Pages refuse folder edits meanwhile. */
export const SYNCING_KEY = "sdk.syncing";

/** Account-level setting that exists while a page edits folders. The worker puts its sync tasks off meanwhile. */
export const DELAY_SYNC_KEY = "sdk.delaySync";

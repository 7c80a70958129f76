// How the windows tell each other of the lock screen. Not all of them run the same script.

/** In the local storage while the windows are behind the lock screen. */
export const KEY_APP_LOCKED = "orv_app_locked";
/** Written, with the time, before a lock is lifted by signing out: what it hides must then never show. */
export const KEY_LOCK_ABANDONED = "orv_lock_abandoned";
/** The broadcast channel on which a window reports that its mouse has moved. */
export const ACTIVITY_CHANNEL = "orv-mouse-moved";

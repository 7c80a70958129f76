// How the windows tell each other of the lock screen. Not all of them run the same script.

/** In the local storage while the windows are behind the lock screen. */
export const KEY_APP_LOCKED = "orv_app_locked";
/** The broadcast channel on which a window reports that somebody uses it. */
export const ACTIVITY_CHANNEL = "orv-mouse-moved";

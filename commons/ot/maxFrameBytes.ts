/** Of one message to the editing service. It may hold a whole note, which is as long here as one that isn't co-edited. */
export const MAX_FRAME_BYTES = 10 * 1024 * 1024;

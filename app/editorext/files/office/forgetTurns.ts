import type { Unzipped } from "fflate";

/** The bytes of a JPEG that say what follows. The last is the picture itself. */
const [START, CAMERA_NOTES, COMMENT, PICTURE] = [0xd8, 0xe1, 0xfe, 0xda];

/**
 * Makes browsers draw photos as they lie in their files, as Office does: how the camera was held stands in the markup
 * around them as well, and they would be turned twice.
 */
export function forgetTurns(files: Unzipped): Unzipped {
  for (const photo of Object.values(files)) {
    if (photo[0] !== 0xff || photo[1] !== START) continue;
    for (let at = 2; photo[at] === 0xff && photo[at + 1] !== PICTURE;) {
      if (photo[at + 1] === CAMERA_NOTES) photo[at + 1] = COMMENT;
      at += 2 + (photo[at + 2] ?? 0) * 256 + (photo[at + 3] ?? 0);
    }
  }
  return files;
}

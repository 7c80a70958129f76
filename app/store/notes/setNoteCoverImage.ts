import { Logger } from "../../../base/index.ts";
import type { UserServices } from "../../../sdk/index.ts";
import { downloadObjectToFile } from "../../uikit/imageViewer/download.ts";
import { cropImageFile } from "../files/pictures.ts";

const COVER_WIDTH = 810;
const COVER_HEIGHT = 300;

/** Makes the picture at that address the note's cover. After a failure the note keeps the cover it had. */
export async function setNoteCoverImage(
  user: UserServices,
  kbGuid: string,
  docGuid: string,
  url: string,
): Promise<void> {
  try {
    const [kb, picture] = await Promise.all([user.kbApi.getKb(kbGuid), downloadObjectToFile(url)]);
    const cover = picture && (await cropImageFile(picture, COVER_WIDTH, COVER_HEIGHT));
    if (kb && cover) await user.getKbService(kb).docApi.uploadCoverImage(docGuid, cover);
  } catch (err) {
    Logger.warn("Failed to set the cover image", { err });
  }
}

import type { EditorCallbacks } from "../../../brindle/index.ts";
import type { ImagesViewerControl } from "../../uikit/imageViewer/useImagesViewer.ts";

/** Makes an editor's `onImageClicked`: a double click shows the note's pictures in the viewer, from that one on. */
export function showPictures(viewer: ImagesViewerControl, getTitle: () => string): EditorCallbacks["onImageClicked"] {
  return (_editor, block, src, allImages, doubleClick, _image, event) => {
    if (!doubleClick) return true;
    event.stopPropagation();
    const index = allImages.findIndex((image) => image.src === src && image.id === block.id);
    const images = index < 0 ? [{ src }] : allImages;
    viewer.show({ images, index: Math.max(index, 0), title: getTitle() });
    return true;
  };
}

import { createContext, useContext } from "react";

export interface ImagesViewerOptions {
  /** The address of each picture, and its name where the address has none. */
  images: readonly { src: string; fileName?: string }[];
  /** The picture to show first. */
  index: number;
  /** Shown when there is no picture to name. */
  title?: string;
}

export interface ImagesViewerControl {
  show: (options: ImagesViewerOptions) => void;
  hide: () => void;
}

export const ImagesViewerContext = createContext<ImagesViewerControl>({ show() {}, hide() {} });

/** The page's one viewer of pictures. The record keeps its identity. */
export function useImagesViewer(): ImagesViewerControl {
  return useContext(ImagesViewerContext);
}

import { createContext, useContext } from "react";

export interface ImagesViewerOptions {
  /** Addresses of the pictures. */
  images: readonly string[];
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

import { extensionOf } from "../../../base/index.ts";

/** The file is named after the present time. Null on any failure, and for a media type that nobody knows. */
export async function downloadImageToFile(url: string, withCredentials = true): Promise<File | null> {
  try {
    const response = await fetch(url, { credentials: withCredentials ? "include" : "same-origin" });
    const type = (response.headers.get("content-type") ?? "").replace(/;.*/, "").trim().toLowerCase();
    const extension = extensionOf(type);
    if (!response.ok || (type && !extension)) return null;
    return new File([await response.blob()], `${Date.now()}.${extension}`, { type });
  } catch (error) {
    console.info(error);
    return null;
  }
}

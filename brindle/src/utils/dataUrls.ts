export function fileToDataUrl(file: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.addEventListener("loadend", () => {
      if (typeof reader.result === "string") resolve(reader.result);
      else reject(reader.error ?? new Error("failed to read the file"));
    });
    reader.readAsDataURL(file);
  });
}

export function stringToDataUrl(text: string, mediaType: string): Promise<string> {
  return fileToDataUrl(new Blob([text], { type: mediaType }));
}

/** Gives back the address itself when the download fails. */
export async function downloadImageToDataUrl(url: string): Promise<string> {
  try {
    const response = await fetch(url, { credentials: "include" });
    return response.ok ? await fileToDataUrl(await response.blob()) : url;
  } catch (error) {
    console.info(error);
    return url;
  }
}

/** Puts the bytes of every picture inside the element into its address. Never fails. */
export async function inlineImage(element: Element): Promise<void> {
  const inline = async (image: HTMLImageElement) => {
    image.src = await downloadImageToDataUrl(image.src);
  };
  await Promise.all([...element.querySelectorAll("img")].map(inline));
}

/** The picture as a PNG file in the size in which it is laid out; null without a drawing context. */
export async function imageToFile(image: HTMLImageElement): Promise<File | null> {
  image.crossOrigin = "anonymous";
  const canvas = Object.assign(document.createElement("canvas"), { width: image.width, height: image.height });
  const context = canvas.getContext("2d");
  if (!context) return null;
  // Changing the cross-origin mode makes the browser fetch the picture again.
  await image.decode();
  context.drawImage(image, 0, 0, canvas.width, canvas.height);
  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, "image/png"));
  if (!blob) throw new Error("failed to get image data");
  return new File([blob], `${Date.now()}.png`, { type: "image/png" });
}

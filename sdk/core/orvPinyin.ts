/** A name in pinyin without tones, to find people by its sound. The large dictionary is loaded on first use. */
export async function orvPinyin(name: string | null | undefined): Promise<string> {
  if (!name) return "";
  const { pinyin } = await import("pinyin-pro");
  return pinyin(name, { toneType: "none", separator: "" });
}

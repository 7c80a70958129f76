const BYTE_UNITS = ["Bytes", "KB", "MB", "GB", "TB", "PB", "EB", "ZB", "YB"];

/** 1536 gives "1.5 KB". No `decimals`, or 0, means up to two. */
export function formatBytes(bytes: number, decimals?: number): string {
  let value = bytes;
  let unit = 0;
  for (; value >= 1024 && unit < BYTE_UNITS.length - 1; unit++) value /= 1024;
  return `${Number(value.toFixed(decimals || 2))} ${BYTE_UNITS[unit]}`;
}

/** Pads with leading zeros. */
export function format(value: number, width: number): string {
  return String(value).padStart(width, "0");
}

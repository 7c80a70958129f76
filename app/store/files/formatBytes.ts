const units = ["Bytes", "KB", "MB", "GB", "TB", "PB", "EB", "ZB", "YB"];

/** "1.5 KB": the largest unit of 1024 that keeps the value at 1 or more, without trailing zeros. */
export function formatBytes(bytes: number, decimals = 2): string {
  let power = 0;
  while (power < units.length - 1 && bytes >= 1024 ** (power + 1)) power++;
  return `${Number((bytes / 1024 ** power).toFixed(decimals))} ${units[power]}`;
}

// The fields of a box come from a note, so from anybody: they are read through these, and never trusted for their type.

export function asText(field: unknown): string {
  if (typeof field === "number") return String(field);
  return typeof field === "string" ? field : "";
}

export function asList(field: unknown): unknown[] {
  return Array.isArray(field) ? field : [];
}

/** A positive number of pixels. */
export function asSize(field: unknown): number | undefined {
  const size = Number(asText(field));
  return size > 0 && Number.isFinite(size) ? size : undefined;
}

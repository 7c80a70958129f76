import { OrvSdkError } from "../core/OrvSdkError.ts";

export const FAVORITE_TYPES = ["doc", "folder", "tag", "kb"] as const;
export type FavoriteType = (typeof FAVORITE_TYPES)[number];

interface FavoriteFields {
  value: string;
  kbGuid: string;
  guid: string;
  type: FavoriteType;
}

const KB_MARKER = "/KbGUID=";

/** The target comes last in a value text, so a folder's location may hold slashes and blanks. */
const MARKERS: Record<FavoriteType, { kind: string; target: string }> = {
  doc: { kind: "/Type=document", target: "/DocumentGUID=" },
  folder: { kind: "/Type=folder", target: "/Location=" },
  tag: { kind: "/Type=tag", target: "/TagGUID=" },
  kb: { kind: "/Type=kb", target: KB_MARKER },
};

export function createFavoriteValue(kbGuid: string, guid: string, type: FavoriteType): string {
  OrvSdkError.checkParam(FAVORITE_TYPES.includes(type), "unknown favorite type");
  const { kind, target } = MARKERS[type];
  return type === "kb" ? `${kind} ${KB_MARKER}${kbGuid}` : `${kind} ${KB_MARKER}${kbGuid} ${target}${guid}`;
}

function textAfter(value: string, marker: string): string {
  const index = value.indexOf(marker);
  return index < 0 ? "" : value.slice(index + marker.length);
}

export function parseFavoriteValue(value: string, defaultKbGuid: string): FavoriteFields {
  const type = FAVORITE_TYPES.find((candidate) => value.includes(MARKERS[candidate].kind));
  if (!type) throw OrvSdkError.invalidParams("unknown favorite type");
  const kbGuid = textAfter(value, KB_MARKER).split("/", 1)[0]?.trim() || defaultKbGuid;
  return { value, kbGuid, guid: textAfter(value, MARKERS[type].target), type };
}

/** The path and query of an address without the parameters of these names, in any letter case. */
export function getUrlWithoutParams(
  names: string[],
  { pathname, search }: Pick<URL, "pathname" | "search"> = location,
): string {
  const dropped = new Set(names.map((name) => name.toLowerCase()));
  const kept = search
    .slice(1)
    .split("&")
    .filter((pair) => pair && !dropped.has(pair.replace(/=.*/, "").toLowerCase()));
  return kept.length > 0 ? `${pathname}?${kept.join("&")}` : pathname;
}

/** Whether the text is the location of a folder below the root, such as "/My Notes/". */
export function isValidLocation(location: string | null | undefined): location is string {
  return !!location && location.length >= 3 && location.startsWith("/") && location.endsWith("/");
}

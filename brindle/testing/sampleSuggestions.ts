import type { EditorCallbacks } from "../src/editor/EditorCallbacks.ts";

const PEOPLE = ["Ann", "Bob", "Bobbie Tables", "Carla", "李雷"];
const TAGS = ["ideas", "journal", "projects", "to read"];
const NOTES = ["Meeting notes", "Reading list", "Roadmap", "Travel plans"];

function matching(names: string[], keyword: string): string[] {
  return names.filter((name) => name.toLowerCase().includes(keyword.trim().toLowerCase()));
}

/** A host that knows a few people, tags and notes. The id of each is its name in lower case. */
export const sampleCallbacks: EditorCallbacks = {
  onGetMentionItems: (_editor, keyword) =>
    matching(PEOPLE, keyword).map((text) => ({ id: text.toLowerCase(), text, iconUrl: "" })),
  onGetTagItems: (_editor, keyword) => matching(TAGS, keyword),
  onGetWikiLinkItems: (_editor, keyword) =>
    matching(NOTES, keyword).map((name) => ({ name, linkId: name.toLowerCase(), secondaryName: "My notes" })),
  onCreateWikiLinkId: (_editor, name) => name.toLowerCase(),
};

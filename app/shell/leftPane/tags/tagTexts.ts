const personal = {
  root: "note.tag",
  newTitle: "title.new.tag",
  duplicate: "note.add.tagExisted",
  newChild: "tag.newChildTag",
  remove: "tag.deleteTag",
  rename: "tag.renameTag",
} as const;

const team = {
  root: "label.allNotes",
  newTitle: "title.new.folder",
  duplicate: "folder.duplicationOfName",
  newChild: "folderMenu.createSubFolder",
  remove: "folderMenu.kb.delete",
  rename: "folderMenu.rename",
} as const;

/** A team's tags serve as its folders, and are called so. */
export function tagTexts(isPersonalKb: boolean) {
  return isPersonalKb ? personal : team;
}

import { chunk } from "es-toolkit";
import { inject, test } from "vitest";
import { GuidTools } from "../core/GuidTools.ts";
import { FolderEntity } from "../folder/FolderEntity.ts";
import { FolderRepository } from "../folder/FolderRepository.ts";
import { TagEntity } from "../tag/TagEntity.ts";
import { TagRepository } from "../tag/TagRepository.ts";
import { newDevice } from "../testing/notes.ts";
import { DocEntity } from "./DocEntity.ts";

const NOTES = 10_000;
const FOLDERS = 2000;
const TAGS = 5000;
/** Every node has ten children. */
const parentOf = (index: number) => Math.floor(index / 10) - 1;

test("the local store with 10,000 notes, 2,000 folders and 5,000 tags", async () => {
  const { kbGuid, kb, container } = await newDevice(inject("serverUrl"));
  const folders: FolderEntity[] = [];
  for (let index = 0; index < FOLDERS; index++) {
    folders.push(FolderEntity.create(kbGuid, folders[parentOf(index)]?.location ?? "/", `Folder ${index}`, 1));
  }
  const tags: TagEntity[] = [];
  for (let index = 0; index < TAGS; index++) {
    const parentGuid = tags[parentOf(index)]?.tagGuid;
    tags.push(TagEntity.fromPlain({ kbGuid, tagGuid: GuidTools.gen(), name: `Tag ${index}`, parentGuid }));
  }
  await container.get(FolderRepository).put(folders);
  await container.get(TagRepository).put(tags);
  const docs = Array.from({ length: NOTES }, (_, index) => {
    const category = folders[index % FOLDERS]?.location ?? "";
    return DocEntity.fromParam("owner", {
      kbGuid,
      title: `Note ${index}`,
      category,
      tags: tags[index % TAGS]?.tagGuid,
    });
  });

  const lines: string[] = [];
  const measure = async (name: string, action: () => Promise<unknown>) => {
    const start = performance.now();
    await action();
    lines.push(`${name}: ${Math.round(performance.now() - start)} ms`);
  };
  const mergeAll = async () => {
    for (const page of chunk(docs, 200)) await container.get("doc.service").saveServerDocs(page);
  };
  await measure("merge of 50 pages of new notes", mergeAll);
  await measure("merge of 50 pages of known notes", mergeAll);
  await measure("list of all notes", () => kb.docApi.getCategoryDocs("/"));
  for (const run of ["first", "later"]) {
    await measure(`${run} folder count`, () => container.get("folder.service").recount(kbGuid, true));
    await measure(`${run} tag count`, () => container.get("tag.service").recount(kbGuid));
  }
  await measure("folder tree", () => kb.folderApi.getTreeFolders());
  await measure("tag tree", () => kb.tagApi.getTreeTags());
  await measure("rename of a folder with half of all notes below it", () =>
    kb.folderApi.updateFolder("/Folder 0/", { name: "X" }),
  );
  console.log(lines.join("\n"));
});

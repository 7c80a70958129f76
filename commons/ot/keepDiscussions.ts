import { difference, isEqual, uniq } from "es-toolkit";
import { blocksInOrder, threadsOfBlock } from "../doc/commentThreads.ts";
import { getContainerBlocks, type CommentData, type DocBlock, type DocData } from "../doc/DocData.ts";
import { updateBlockOp } from "./blockOps.ts";
import { composeOps, DocType, type DocOp } from "./DocType.ts";
import { readHolders, trim } from "./shown.ts";

/** The threads in which somebody has written, or whose marks they have put in. The two may travel apart. */
function findNews(base: DocData, doc: DocData): string[] {
  const said = base.comments ?? {};
  const written = Object.values(doc.comments ?? {}).filter((comment) => !isEqual(comment, said[comment.id]));
  const shownBefore = readHolders(base);
  const changes = Array.from(readHolders(doc).keys(), (key) =>
    trim((shownBefore.has(key) && getContainerBlocks(base, key)) || [], getContainerBlocks(doc, key) ?? []),
  );
  const threadsOf = (blocks: readonly DocBlock[]) => blocks.flatMap(threadsOfBlock);
  const marked = difference(
    changes.flatMap(({ added }) => threadsOf(added)),
    changes.flatMap(({ removed }) => threadsOf(removed)),
  );
  const known = marked.length > 0 ? threadsOf(blocksInOrder(base).map(({ block }) => block)) : [];
  return uniq([...written.map(({ groupId }) => groupId), ...difference(marked, known).map(String)]);
}

/**
 * A thread shows as long as something in the note has its mark, and goes with the words that somebody deletes. But it
 * stays for what another has written in it meanwhile: then it belongs to the block that held those words, or to what is
 * above. Both branches have gone on from `base`, and `merge` gives the document that holds both.
 */
export function keepDiscussions(base: DocData, branches: readonly DocData[], merge: () => DocData): DocOp {
  const news = branches.map((doc) => ({ doc, threads: findNews(base, doc) }));
  if (news.every(({ threads }) => threads.length === 0)) return null;

  const merged = merge();
  const places = blocksInOrder(merged).filter(({ block }) => block.type !== "code-line");
  const placesById = new Map(places.map((place) => [place.block.id, place]));
  const shown = new Set(places.flatMap(({ block }) => threadsOfBlock(block)));
  const kept = new Set(Object.values(merged.comments ?? {}).map(({ groupId }) => groupId));
  const returning = new Map<(typeof places)[number], string[]>();
  for (const { doc, threads } of news) {
    const lost = threads.filter((groupId) => kept.has(groupId) && !shown.has(groupId));
    if (lost.length === 0) continue;
    const homes = new Map<unknown, (typeof places)[number]>();
    let home = places[0];
    for (const { block } of blocksInOrder(doc)) {
      home = placesById.get(block.id) ?? home;
      for (const groupId of threadsOfBlock(block)) if (home && !homes.has(groupId)) homes.set(groupId, home);
    }
    for (const groupId of lost) {
      const place = homes.get(groupId);
      if (!place) continue;
      shown.add(groupId);
      const known = returning.get(place);
      if (known) known.push(groupId);
      else returning.set(place, [groupId]);
    }
  }
  return composeOps(
    [...returning].map(([{ key, index, block }, threads]) =>
      updateBlockOp(key, index, block, { ...block, comments: [...(block.comments ?? []), ...threads] }),
    ),
  );
}

/** Brings what has been said between `base` and `mine` into a document that somebody has created anew meanwhile. */
export function carryDiscussions(base: DocData, mine: DocData, anew: DocData): DocOp {
  const news = new Set(findNews(base, mine));
  const known = new Set(Object.values(anew.comments).map(({ groupId }) => groupId));
  const isMissing = (comment: CommentData) =>
    news.has(comment.groupId) &&
    !isEqual(comment, anew.comments[comment.id]) &&
    !(known.has(comment.groupId) && isEqual(comment, base.comments[comment.id]));
  const said = composeOps(
    Object.values(mine.comments)
      .filter(isMissing)
      .map((comment) => [
        "comments",
        comment.id,
        { ...(anew.comments[comment.id] && { r: true }), i: comment as never },
      ]),
  );
  return said && composeOps([said, keepDiscussions(base, [mine], () => DocType.apply(anew, said))]);
}

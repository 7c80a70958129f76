import type { VersionPage } from "../http/fields.ts";
import type { Database } from "../store/Database.ts";
import type { KnowledgeBases } from "../teams/KnowledgeBases.ts";
import type { Deletions } from "../trash/Deletions.ts";

interface Tag {
  kbGuid: string;
  tagGuid: string;
  /** Null at the top level. */
  parentTagGuid: string | null;
  name: string;
  pos: number;
  version: number;
}

/** The tags of knowledge bases. Which notes carry a tag is part of the notes' records. */
export class Tags {
  constructor(
    private readonly db: Database,
    private readonly kbs: KnowledgeBases,
    private readonly deletions: Deletions,
  ) {}

  find(kbGuid: string, tagGuid: string): Tag | undefined {
    return this.db.get("SELECT * FROM tags WHERE kbGuid = ? AND tagGuid = ?", kbGuid, tagGuid);
  }

  all(kbGuid: string): Tag[] {
    return this.db.all("SELECT * FROM tags WHERE kbGuid = ? ORDER BY version", kbGuid);
  }

  byVersion(kbGuid: string, { version, count }: VersionPage): Tag[] {
    return this.db.all(
      "SELECT * FROM tags WHERE kbGuid = ? AND version > ? ORDER BY version LIMIT ?",
      kbGuid,
      version,
      count,
    );
  }

  /** The later upload wins, also over a deletion. */
  save(tag: Omit<Tag, "version">): void {
    this.db.transaction(() => {
      this.db.upsert("tags", { ...tag, version: this.kbs.nextVersion(tag.kbGuid, "tagVersion") });
      this.deletions.forget(tag.kbGuid, tag.tagGuid, "tag");
    });
  }

  remove(kbGuid: string, tagGuid: string): void {
    this.db.run("DELETE FROM tags WHERE kbGuid = ? AND tagGuid = ?", kbGuid, tagGuid);
  }
}

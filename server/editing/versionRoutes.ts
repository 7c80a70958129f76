import { isEqual } from "es-toolkit";
import { z } from "zod";
import type { Call } from "../http/Call.ts";
import { createSeal } from "./createSeal.ts";
import type { NoteKey } from "./DocStorage.ts";
import type { EditingService } from "./EditingService.ts";
import { failure, type EditorRoutes } from "./EditorRoutes.ts";

const newVersion = z.object({ tag: z.string().max(255).default(""), publish: z.boolean().default(false) });

export function mountVersionRoutes(routes: EditorRoutes, service: EditingService): void {
  const { versions, storage } = service;
  const noSuchVersion = () => failure(404, "no such version");
  /** Clients call the edits that no version holds yet "-1". NaN for a text that is no version number. */
  const versionOf = (call: Call, note: NoteKey) => {
    const given = call.param("version");
    if (given === "latest" || given === "-1") return storage.latest(note);
    return /^\d{1,15}$/.test(given) ? Number(given) : NaN;
  };

  routes.get("/versions", ({ note }) => ({ versions: versions.list(note), latest: storage.latest(note) }));

  // With the next two a device that is behind merges its edits, so who may write gets them as they are stored.
  routes.get("/ops", async ({ call, note, grant }) => {
    const ops = await service.history(note, call.queryNumber("from", 0), call.queryNumber("to", Infinity));
    return grant.permission === "w" ? ops : (await createSeal(storage, note, ops))(ops);
  });

  routes.get("/versions/:version", async ({ call, note, grant }) => {
    const data = versions.dataAt(note, versionOf(call, note));
    if (!data) return noSuchVersion();
    const isWhole = grant.permission === "w" || isEqual((await createSeal(storage, note, data))(data), data);
    // A device takes another state than its own for another history, but goes on without one.
    return isWhole ? { data: JSON.stringify(data) } : noSuchVersion();
  });

  routes.get("/versions/before/:version", async ({ call, note }) => {
    const [from, to] = [call.queryNumber("from", 0), versionOf(call, note)];
    if (!(from >= 0 && from <= to)) return noSuchVersion();
    const ops = call.query("withOp") === "true" ? (await service.history(note, from, to)).filter((op) => !op.del) : [];
    const data = versions.dataAt(note, from) ?? {};
    const seal = await createSeal(storage, note, [data, ops]);
    return { data: JSON.stringify(seal(data)), ops: seal(ops) };
  });

  routes.post("/versions", async ({ call, note, author }) => {
    const { tag, publish } = await call.json(newVersion);
    return versions.create(note, { tag, published: publish, createdBy: author }) ?? failure(404, "doc not exists");
  });

  routes.post(
    "/versions/revert/:version",
    async ({ call, note, author }) => (await service.revert(note, versionOf(call, note), author)) ?? noSuchVersion(),
  );
}

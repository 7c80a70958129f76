import { IDBFactory, IDBKeyRange } from "fake-indexeddb";
import { expect, onTestFinished, test, vi } from "vitest";
import { deleteBlockOp, docData2Text, editTextOp, genId, insertBlockOp, text2doc } from "../../../../commons/index.ts";
import { browserHost, createLocalLocks } from "../PageHost.ts";
import type { LeftSteps } from "./leftSteps.ts";
import { LocalCopy } from "./LocalCopy.ts";
import { OfflineDb } from "./OfflineDb.ts";

/** Two windows on a note that says "text". Neither hears of the other before its own next turn, or the other's end. */
async function openTwoWindows() {
  const indexedDB = new IDBFactory();
  const locks = createLocalLocks();
  const openDb = () => new OfflineDb({ indexedDB, IDBKeyRange });
  await openDb().createDoc("note", text2doc("text"));
  // Nothing is removed: a removal may be lost, or reach another window late.
  const left: LeftSteps[] = [];
  const onLeft: (() => void)[] = [];

  const open = () => {
    let end = (_isPutAside?: boolean) => {};
    const db = openDb();
    const owner = {
      onChange: vi.fn(),
      onTurn: vi.fn(),
      onStored() {},
      onStoringFailed() {},
      onOpenFailed() {},
    };
    const copy = new LocalCopy(
      "note",
      genId(),
      {
        ...browserHost,
        locks,
        isHidden: () => false,
        openDb: () => db,
        openSignal: () => ({ send() {}, close() {} }),
        leftSteps: {
          onPageEnd: (listener) => ((end = listener), () => {}),
          onLeft: (_id, listener) => (onLeft.push(listener), () => {}),
          leave(_id, steps) {
            left.push(steps);
            for (const listener of onLeft) listener();
          },
          find: () => left,
          remove() {},
        },
      },
      owner,
    );
    onTestFinished(() => copy.close().then(() => {}));
    const type = (insert: string) => copy.submit(editTextOp("blocks", 0, [{ insert }]));
    return {
      copy,
      db,
      owner,
      type,
      end: (isPutAside?: boolean) => end(isPutAside),
      text: () => copy.data && docData2Text(copy.data),
    };
  };
  // With a page that is only there, none of the two keeps the lock.
  await locks.acquire("orv-editor-ot:note:seen:0:another");
  const windows = [open(), open()] as const;
  await expect.poll(() => windows.map(({ text }) => text())).toEqual(["text", "text"]);
  return windows;
}

test("the last keys of a closed window reach the one that stays, once, and cost it none of its own", async () => {
  const [closed, staying] = await openTwoWindows();
  closed.owner.onTurn.mockClear();
  closed.type("last ");
  closed.end();

  staying.type("1 ");
  await expect.poll(staying.text).toBe("last 1 text");
  staying.type("2 ");
  // The creation, the closed window's and our own.
  await expect.poll(() => staying.db.getOps("note")).toHaveLength(3);
  expect(staying.text()).toBe("2 last 1 text");
  // A turn is when a page sends.
  expect(closed.owner.onTurn).not.toHaveBeenCalled();
});

test("a window that is put aside stores nothing any more, since it would come back without its lock", async () => {
  const [aside, other] = await openTwoWindows();
  aside.end(true);
  aside.type("late ");
  await aside.copy.close();
  expect(await other.db.getOps("note")).toHaveLength(1);
});

test("what several windows have written is joined before the first of it goes out", async () => {
  const [one, other] = await openTwoWindows();
  for (const [count, { type }] of [one, other, one].entries()) {
    type(`${count} `);
    await expect.poll(() => one.db.getOps("note")).toHaveLength(count + 2);
  }
  other.owner.onTurn.mockImplementation(() => {
    const [creation] = other.copy.state.steps;
    if (creation) other.copy.maySend(creation);
  });
  other.copy.requestTurn();
  await expect.poll(() => one.db.getOps("note")).toHaveLength(2);
  one.copy.requestTurn();
  await expect.poll(one.text).toBe("2 0 1 text");
  expect(other.text()).toBe(one.text());
});

test("a window that closes before it has heard of another's edit leaves its last keys in the same note", async () => {
  const [closed, staying] = await openTwoWindows();
  staying.type("1 ");
  await expect.poll(() => staying.db.getOps("note")).toHaveLength(2);
  closed.type("last ");
  closed.end();
  await expect.poll(staying.text).toBe("1 last text");
  expect(await staying.db.getSetAside()).toEqual([]);
  staying.type("2 ");
  await expect.poll(() => staying.db.getOps("note")).toHaveLength(4);
  expect(staying.text()).toBe("2 1 last text");
});

test("a window that closes as it moves a line takes along what another has just written there", async () => {
  const [closed, staying] = await openTwoWindows();
  staying.type("first ");
  await expect.poll(() => staying.db.getOps("note")).toHaveLength(2);
  closed.copy.submit(insertBlockOp("blocks", 1, { id: genId(), type: "text", text: [{ insert: "text" }] }));
  closed.copy.submit(deleteBlockOp("blocks", 0));
  const [original] = staying.copy.data?.blocks ?? [];
  closed.end();
  await expect.poll(() => staying.copy.data?.blocks.some(({ id }) => id === original?.id)).toBe(false);
  expect(staying.text()).toBe("first text");
});

test.each([
  { outcome: "lands", lands: true },
  { outcome: "is lost", lands: false },
])("a window that closes during a write which $outcome leaves every key once", async ({ lands }) => {
  const [closed, staying] = await openTwoWindows();
  const updateDoc = closed.db.updateDoc.bind(closed.db);
  vi.spyOn(closed.db, "updateDoc").mockImplementation(async (...args) => {
    closed.type("b ");
    closed.end();
    if (lands) await updateDoc(...args);
    throw new Error("The page has gone");
  });
  closed.type("a ");
  await expect.poll(closed.text).toBe("b a text");

  await expect.poll(staying.text).toBe("b a text");
  expect(staying.owner.onChange).toHaveBeenLastCalledWith(expect.any(Array));
});

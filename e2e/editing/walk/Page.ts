import { deepStrictEqual } from "node:assert";
import { AccessDeniedError } from "../../../brindle/src/interface/errors.ts";
import { OfflineConnection } from "../../../brindle/src/ot/OfflineConnection.ts";
import type { OfflineDoc } from "../../../brindle/src/ot/OfflineDoc.ts";
import { RemoteDocContainer } from "../../../brindle/src/ot/RemoteDocContainer.ts";
import type { Judge } from "./Judge.ts";
import type { Machine, Process } from "./Machine.ts";
import { NOTE, type Network } from "./Network.ts";
import { Screen } from "./Screen.ts";
import { Typist } from "./Typist.ts";

/** What a kill may cost. */
const GRACE_MS = 500;

/** One window with the note open: the real client between a simulated machine and a simulated editor. */
export class Page {
  readonly process: Process;
  readonly connection: OfflineConnection;
  readonly doc: OfflineDoc;
  /** Set once the note is on the screen. */
  typist: Typist | undefined;
  /** The note could not be opened. */
  isStuck = false;
  /** As the editor does, it takes no more keys once their writer was told that they are refused. */
  isReadOnly: boolean;
  private screen: Screen | undefined;
  private hasLeft = false;

  constructor(
    readonly machine: Machine,
    network: Network,
    judge: Judge,
    newId: () => string,
    arranges: boolean,
  ) {
    const { userId } = machine;
    const permission = network.permissionOf(userId);
    this.isReadOnly = permission === "r";
    const auth = () => ({
      appId: NOTE.kbGuid,
      docId: NOTE.docGuid,
      userId,
      displayName: userId,
      permission,
      token: network.tokenFor(userId),
    });
    this.process = machine.startProcess();
    const reAuth = async () => {
      // The editor is told, and takes no more keys.
      this.isReadOnly ||= network.outsiders.has(userId);
      if (network.outsiders.has(userId)) throw new AccessDeniedError();
      return auth();
    };
    this.connection = new OfflineConnection("ws://service/note", reAuth, this.process.host);
    this.connection.events.on("writeForbidden", () => (this.isReadOnly = true));
    this.connection.init(auth());
    this.doc = this.connection.get(NOTE.kbGuid, NOTE.docGuid);
    const show = () => {
      this.isStuck ||= !this.doc.data;
      if (!this.doc.data) return;
      const container = new RemoteDocContainer(this.doc, () => {});
      const screen = (this.screen = new Screen(() => container.data()));
      container.onOp((op, isOwn) => isOwn || screen.follow(op));
      container.onCreate(() => screen.redraw());
      this.typist = new Typist(userId, container, screen, judge, network.random, newId, arranges);
    };
    this.doc.fetch().then(show, show);
  }

  /** @returns the name of what the person did, if they could. */
  act(): string | undefined {
    return this.isReadOnly ? undefined : this.typist?.act();
  }

  checkScreen(): void {
    for (const key of this.screen?.keys ?? [])
      deepStrictEqual(this.screen?.blocks(key), this.doc.data?.[key], `the screen differs in ${key}`);
  }

  close(): void {
    void this.connection.end(true);
  }

  /** From now on the person does nothing here any more, and all that they did must last. */
  announceEnd(): void {
    for (const deed of this.typist?.deeds ?? []) deed.isLast = Date.now() - deed.time < GRACE_MS;
    this.process.announceEnd();
    this.hasLeft = true;
  }

  kill(): void {
    for (const deed of this.typist?.deeds ?? []) deed.unsure ||= !this.hasLeft && Date.now() - deed.time < GRACE_MS;
    this.process.kill();
    // Only silences its timers: a killed process reaches neither disk nor network.
    this.doc.removeAllListeners();
    this.connection.actualConnection.end(false);
    void this.connection.end(false);
  }
}

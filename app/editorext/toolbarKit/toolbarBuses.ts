// How the panels, the toolbar and the view of a note talk. Every listener hears every note and picks its own.
import { type Disposer, Emitter } from "../../../base/index.ts";
import type { DocEntity } from "../../../sdk/index.ts";
import type { SharePageContent } from "./SharePageContent.ts";

export type ModalType = "toc" | "style";

/** Block ids of the heading at the reading position and of its neighbours. */
export interface NoteTocPosition {
  curHeadingId: string | null;
  previousHeadingId: string | null;
  nextHeadingId: string | null;
}

interface BusEvents {
  command: [name: "toggleModal", payload: { note: DocEntity; modalType: ModalType }];
  openShareModel: [docGuid: string, page: SharePageContent];
  noteTocOpen: [docGuid: string, open: boolean];
  noteTocPosition: [docGuid: string, position: NoteTocPosition];
}

const bus = new Emitter<BusEvents>();

export function addToolbarCommandListener(listener: (...command: BusEvents["command"]) => void): Disposer {
  return bus.on("command", listener);
}

/** Has the note's toolbar open or close the popover of a panel. */
export function toggleModal(note: DocEntity, modalType: ModalType): void {
  bus.emit("command", "toggleModal", { note, modalType });
}

export function addOpenShareModelListener(listener: (docGuid: string, page: SharePageContent) => void): Disposer {
  return bus.on("openShareModel", listener);
}

/** Has the note's toolbar open the share popover on that page. */
export function toggleOpenShareModel(docGuid: string, page: SharePageContent): void {
  bus.emit("openShareModel", docGuid, page);
}

export function addNoteTocOpenListener(listener: (docGuid: string, open: boolean) => void): Disposer {
  return bus.on("noteTocOpen", listener);
}

export function toggleNoteTocOpen(docGuid: string, open: boolean): void {
  bus.emit("noteTocOpen", docGuid, open);
}

export function addNoteTocPositionListener(listener: (docGuid: string, position: NoteTocPosition) => void): Disposer {
  return bus.on("noteTocPosition", listener);
}

export function toggleNoteTocPosition(docGuid: string, position: NoteTocPosition): void {
  bus.emit("noteTocPosition", docGuid, position);
}

import { reaction } from "mobx";
import { type Disposer, Owner } from "../../../base/index.ts";
import { addNoteTocOpenListener, toggleNoteTocPosition } from "../../editorext/toolbarKit/toolbarBuses.ts";
import { addNoteCommandListener, type NoteCommand } from "../../store/tabs/noteCommands.ts";
import { EarlyKeys } from "../../store/notes/EarlyKeys.ts";
import { finishUploads, guardUploads } from "../../store/tabs/runningUploads.ts";
import type { CollabView } from "./CollabView.ts";

function runCommand(view: CollabView, command: NoteCommand, blockId: string | undefined): void {
  if (command === "edit") view.setReadOnly(!view.editor?.isReadOnly());
  else if (command === "focus") view.comeBack();
  else if (command === "find") view.loadedEditor?.showFindDialog();
  else if (command === "gotoBlock" && blockId) view.gotoBlock(blockId);
  else if ((command === "undo" || command === "redo") && !view.editor?.isReadOnly()) view.loadedEditor?.[command]();
}

async function mayClose(view: CollabView): Promise<boolean> {
  return (await finishUploads(view.editor)) && view.mayClose();
}

function followReadingPosition({ editor, props }: CollabView, on: boolean): void {
  if (!on) return editor?.stopHeadingBlockScrollListener();
  editor?.startHeadingBlockScrollListener(({ curHeadingBlock, previousHeadingBlock, nextHeadingBlock }) =>
    toggleNoteTocPosition(props.note.docGuid, {
      curHeadingId: curHeadingBlock?.id ?? null,
      previousHeadingId: previousHeadingBlock?.id ?? null,
      nextHeadingId: nextHeadingBlock?.id ?? null,
    }),
  );
}

/** Lets the view follow the store and answer the note commands. */
export function connectCollabView(view: CollabView): Disposer {
  const { display, tabs } = view.store;
  const { note, isExtra } = view.props;
  const owner = new Owner();
  const follow = <Value>(read: () => Value, apply: (value: Value) => void) => owner.own(reaction(read, apply));

  follow(
    () => display.theme,
    (theme) => view.editor?.setThemeMode(theme),
  );
  follow(
    () => display.quickInsertMenuTrigger,
    (trigger) => view.editor?.setQuickInsertMenuTrigger(trigger),
  );
  follow(
    () => tabs.activeKey,
    () => {
      // Popups float above all tabs.
      if (view.editor?.findDialog.isVisible()) view.editor.findDialog.hide();
      view.editor?.clearEditorPlugin();
    },
  );
  follow(
    () => view.mayEdit,
    // Who gains the right was only reading too, and gets the tools of the comments this way.
    () => view.setReadOnly(true),
  );

  owner.own(guardUploads(view));
  owner.own(() => EarlyKeys.of(note.docGuid)?.drop());
  if (!isExtra) {
    owner.own(addNoteTocOpenListener((docGuid, open) => docGuid === note.docGuid && followReadingPosition(view, open)));
    owner.own(
      addNoteCommandListener((docGuid, command, blockId) => {
        if (docGuid !== note.docGuid) return undefined;
        runCommand(view, command, blockId);
        return command === "close" ? mayClose(view) : Promise.resolve(true);
      }),
    );
  }
  return () => owner.dispose();
}

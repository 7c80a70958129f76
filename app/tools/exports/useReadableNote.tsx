import { type ReactNode, useState } from "react";
import type { Disposer } from "../../../base/index.ts";
import type { DocEntity } from "../../../sdk/index.ts";
import { holdUnlocked } from "../../viewers/body/unlockedNotes.ts";
import { getNoteKbServices } from "../../viewkit/noteKb.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { CertPasswordPrompt } from "../encryption/CertPasswordPrompt.tsx";

const PROMPT_WIDTH_PX = 360;

interface ReadableNote {
  /** Runs the work, for which a protected note is unlocked. Without its password, nothing runs. */
  whileReadable: (note: DocEntity, work: () => Promise<void>) => Promise<void>;
  /** To be rendered by the caller. */
  prompt: ReactNode;
}

/** Unlocks a note for an export as for reading: with the password that this window remembers, or one it asks for. */
export function useReadableNote(): ReadableNote {
  const store = useAppStore();
  const [question, setQuestion] = useState<{ note: DocEntity; answer: (release?: Disposer) => void }>();

  const unlock = async (note: DocEntity, password: string): Promise<Disposer> => {
    const release = holdUnlocked(store, note);
    try {
      await getNoteKbServices(store, note).docApi.decryptDoc(note.docGuid, password);
    } catch (error) {
      release();
      throw error;
    }
    store.setCertPassword(note.kbGuid, password);
    return release;
  };

  const whileReadable: ReadableNote["whileReadable"] = async (note, work) => {
    if (!note.protected) return work();
    const ask = () => new Promise<Disposer | undefined>((answer) => setQuestion({ note, answer }));
    const remembered = store.getCertPassword(note.kbGuid);
    // It may have been changed on another device; the prompt says what else is wrong.
    const release = await (remembered ? unlock(note, remembered).catch(ask) : ask());
    if (release) await work().finally(release);
  };

  const prompt = question && (
    <CertPasswordPrompt
      open
      type="decrypt"
      titleId="note.export"
      anchorPosition={{ left: (innerWidth - PROMPT_WIDTH_PX) / 2, top: innerHeight / 3 }}
      callback={async (password) => question.answer(await unlock(question.note, password))}
      onClose={() => {
        question.answer();
        setQuestion(undefined);
      }}
    />
  );
  return { whileReadable, prompt };
}

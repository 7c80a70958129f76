import { LockKeyhole } from "lucide-react";
import { useEffect, useState } from "react";
import { KEY_APP_LOCKED, reportActivity } from "../../base/index.ts";
import { localize } from "../ImageEditorLabels.ts";
import { TitleBar } from "./TitleBar.tsx";

const readLock = () => localStorage.getItem(KEY_APP_LOCKED) !== null;

function showModal(dialog: HTMLDialogElement | null): void {
  dialog?.showModal();
}

/**
 * Hides the picture while the application is locked. This window knows no account, so the password is given in another
 * one.
 */
export function LockCover() {
  const [isLocked, setLocked] = useState(readLock);

  useEffect(() => {
    const follow = ({ key }: StorageEvent) => {
      if (key === KEY_APP_LOCKED) setLocked(readLock());
    };
    window.addEventListener("storage", follow);
    return () => window.removeEventListener("storage", follow);
  }, []);

  // Whoever works in this window is not idle.
  useEffect(() => (isLocked ? undefined : reportActivity()), [isLocked]);

  if (!isLocked) return null;
  return (
    <dialog
      ref={showModal}
      className="lock-cover"
      aria-label={localize("Locked")}
      closedby="none"
      onClose={({ currentTarget }) => showModal(currentTarget)}
    >
      <TitleBar />
      <LockKeyhole size={56} strokeWidth={1.25} />
      <h2>{localize("Locked")}</h2>
      <p>{localize("UnlockHint")}</p>
    </dialog>
  );
}

import { throttle } from "es-toolkit";
import { LockKeyhole } from "lucide-react";
import { useEffect, useState } from "react";
import { ACTIVITY_CHANNEL, KEY_APP_LOCKED } from "../../base/index.ts";
import { localize } from "../ImageEditorLabels.ts";
import { TitleBar } from "./TitleBar.tsx";

const REPORT_INTERVAL_MS = 1000;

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
  useEffect(() => {
    if (isLocked) return undefined;
    const channel = new BroadcastChannel(ACTIVITY_CHANNEL);
    const report = throttle(() => channel.postMessage(null), REPORT_INTERVAL_MS, { edges: ["leading"] });
    window.addEventListener("pointermove", report, true);
    window.addEventListener("keydown", report, true);
    return () => {
      window.removeEventListener("pointermove", report, true);
      window.removeEventListener("keydown", report, true);
      channel.close();
    };
  }, [isLocked]);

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

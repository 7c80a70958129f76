import { styled } from "@mui/material/styles";
import { observer } from "mobx-react-lite";
import { useLayoutEffect, useRef } from "react";
import { saveCaret } from "../../viewkit/saveCaret.ts";
import { useText } from "../../texts/useText.ts";
import { appLock } from "./AppLock.ts";
import { holdBackInput } from "./holdBackInput.ts";
import { useAppLockIdleTimer } from "./useAppLockIdleTimer.ts";
import { lazyComponent } from "../../uikit/lazyComponent.ts";

const UnlockForm = lazyComponent(async () => (await import("./UnlockForm.tsx")).UnlockForm);

const Cover = styled("dialog")(({ theme }) => ({
  width: "100%",
  maxWidth: "none",
  height: "100%",
  maxHeight: "none",
  padding: 0,
  border: 0,
  outline: 0,
  color: theme.color.baseText,
  backgroundColor: theme.backgroundColor.rightPane,
  "&[open]": { display: "flex", flexDirection: "column" },
}));

/** The browser's own modal dialog: no layer is above it, and all else is out of reach of focus and screen readers. */
function LockCover({ checkCount }: { checkCount: number }) {
  const text = useText();
  const cover = useRef<HTMLDialogElement>(null);

  useLayoutEffect(() => {
    const dialog = cover.current;
    const restoreCaret = saveCaret();
    dialog?.showModal();
    const letInputThrough = holdBackInput();
    return () => {
      letInputThrough();
      // This gives the focus back to where it was, but not a note's caret.
      dialog?.close();
      restoreCaret();
    };
  }, []);

  return (
    <Cover ref={cover} aria-label={text("appLock.Locked")} closedby="none" onClose={() => cover.current?.showModal()}>
      <UnlockForm key={checkCount} />
    </Cover>
  );
}

/** Covers the window while the application is locked. Every page that shows a user's data mounts it. */
export const AppLockScreen = observer(function AppLockScreen() {
  useAppLockIdleTimer();
  return appLock.isLocked && <LockCover checkCount={appLock.checkCount} />;
});

import Button from "@mui/material/Button";
import IconButton from "@mui/material/IconButton";
import { styled } from "@mui/material/styles";
import { X } from "lucide-react";
import { observable, runInAction, when } from "mobx";
import { observer } from "mobx-react-lite";
import { useState } from "react";
import type { AppStore } from "../../store/AppStore.ts";
import { formatText } from "../../texts/intl.ts";
import { useText } from "../../texts/useText.ts";
import { InputDialog } from "../../uikit/inputs/InputDialog.tsx";
import { closeSnackbar, showSnackbar } from "../../uikit/notices/bus.ts";

/** What became of the text. One that is locked needs its password before it can have a note of its own. */
type Fate = "kept" | "locked";

interface UnsentText {
  /** Of the note that didn't take it. */
  title: string;
  docGuid: string;
  open?(): void;
  /** For text that no note shows any more. A wrong password is refused. */
  unlock?(password: string): Promise<void>;
}

const MESSAGES = {
  kept: { one: "message.textSetAside", several: "message.textsSetAside" },
  locked: { one: "message.textLocked", several: "message.textsLocked" },
} as const;

const One = styled("div")({ display: "flex", alignItems: "center", gap: 8, "& button": { flex: "none" } });

const Several = styled("ul")({
  maxHeight: 150,
  margin: "4px 0 0 -5px",
  padding: 0,
  overflow: "auto",
  scrollbarWidth: "thin",
  listStyle: "none",
  "& button": { minWidth: 0, textAlign: "start", textTransform: "none", overflowWrap: "anywhere" },
});

interface NoticeProps {
  fate: Fate;
  texts: readonly UnsentText[];
  onAnswered(text: UnsentText): void;
}

const Notice = observer(function Notice({ fate, texts, onAnswered }: NoticeProps) {
  const text = useText();
  const [locked, setLocked] = useState<UnsentText>();
  const [first, ...others] = texts;
  if (!first) return null;

  const open = (chosen: UnsentText) => {
    if (chosen.unlock) return setLocked(chosen);
    onAnswered(chosen);
    chosen.open?.();
  };
  const button = (each: UnsentText, label: string) => (
    <Button color="inherit" size="small" onClick={() => open(each)}>
      {label}
    </Button>
  );
  return (
    <>
      {others.length === 0 ? (
        <One>
          {text(MESSAGES[fate].one, { title: first.title })}
          {button(first, text(first.unlock ? "button.unlock" : "button.openNote"))}
        </One>
      ) : (
        <div>
          {text(MESSAGES[fate].several, { count: texts.length })}
          <Several>
            {texts.map((each) => (
              <li key={each.docGuid}>{button(each, each.title)}</li>
            ))}
          </Several>
        </div>
      )}
      <InputDialog
        open={locked !== undefined}
        title={text("label.cert.password")}
        description={locked?.title}
        inputProps={{ autoFocus: true, type: "password" }}
        onOK={async (password) => {
          await locked?.unlock?.(password);
          setLocked(undefined);
          if (locked) onAnswered(locked);
        }}
        onCancel={() => setLocked(undefined)}
      />
    </>
  );
});

function CloseButton({ onClick }: { onClick(): void }) {
  const text = useText();
  return (
    <IconButton color="inherit" size="small" aria-label={text("dialog.close")} onClick={onClick}>
      <X size={16} />
    </IconButton>
  );
}

const KEY_UNSTORED = "unstoredText";

/** For text that only this window has, as the device stores nothing. It stays until that is sent, or until it is closed. */
export function announceUnstoredText({ noteViews }: AppStore): void {
  const close = () => closeSnackbar(KEY_UNSTORED);
  close();
  void showSnackbar(formatText("error.noOfflineStore"), {
    key: KEY_UNSTORED,
    persist: true,
    className: "oneRow",
    anchorOrigin: { vertical: "bottom", horizontal: "center" },
    action: <CloseButton onClick={close} />,
  });
  void when(() => noteViews.unstoredNotes.size === 0).then(close);
}

const shown = new Map<Fate, UnsentText[]>();

/**
 * It stays until it is answered: somebody who is away must not miss it. One notice tells of all texts, since a lost group
 * may leave many.
 */
export function announceUnsentText(store: AppStore, fate: Fate, text: UnsentText): void {
  const others = shown.get(fate);
  if (others) {
    runInAction(() => others.push(text));
    return;
  }
  const texts = observable.array([text], { deep: false });
  shown.set(fate, texts);
  const key = `unsentText_${text.docGuid}`;
  const { user } = store;
  const close = () => {
    shown.delete(fate);
    closeSnackbar(key);
    stopWaiting();
  };
  // The next person at this device must not read the titles.
  const stopWaiting = when(() => store.user !== user, close);
  const answer = (answered: UnsentText) => {
    if (texts.length > 1) runInAction(() => texts.remove(answered));
    else close();
  };
  void showSnackbar(<Notice fate={fate} texts={texts} onAnswered={answer} />, {
    key,
    persist: true,
    className: "oneRow",
    anchorOrigin: { vertical: "bottom", horizontal: "center" },
    action: <CloseButton onClick={close} />,
  });
}

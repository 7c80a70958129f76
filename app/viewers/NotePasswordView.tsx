import FormHelperText from "@mui/material/FormHelperText";
import { styled } from "@mui/material/styles";
import { Lock } from "lucide-react";
import { useEffect, useEffectEvent, useRef, useState } from "react";
import { useText } from "../texts/useText.ts";
import { describeFailure } from "../uikit/notices/describeFailure.ts";
import { logFailure } from "../uikit/notices/logFailure.ts";
import { extractNoteTitle } from "../store/notes/noteKinds.ts";
import { addNoteCommandListener } from "../store/tabs/noteCommands.ts";
import { useAppStore } from "../store/useAppStore.ts";
import { NormalButton } from "../uikit/controls/NormalButton.tsx";
import { OrvInput } from "../uikit/controls/OrvInput.tsx";
import { DelayedRender } from "../uikit/feedback/DelayedRender.tsx";
import { ProgressRing } from "../uikit/feedback/ProgressRing.tsx";
import { useCurrentNote } from "../viewkit/NoteContext.ts";
import { getNoteKbServices } from "../viewkit/noteKb.ts";
import { TeamCertDialog } from "../viewkit/TeamCertDialog.tsx";

const Centre = styled("div")({ display: "grid", placeItems: "center", height: "100%", padding: "0 24px" });

const Form = styled("div")(({ theme }) => ({
  display: "grid",
  gridTemplateColumns: "minmax(0, 1fr)",
  gap: 12,
  width: "min(320px, 100%)",
  "& > svg": { color: theme.color.noteTitleIcon },
  "& h1": { margin: 0, overflow: "hidden", fontSize: 18, textOverflow: "ellipsis", whiteSpace: "nowrap" },
  "& > p": { margin: 0, color: theme.color.infoText, overflowWrap: "anywhere" },
}));

/** Unlocks a protected note: with the password that this window remembers, or else with the one it asks for. */
export function NotePasswordView({ className, onLoad }: { className?: string; onLoad: () => void }) {
  const store = useAppStore();
  const text = useText();
  const note = useCurrentNote();
  const { kbGuid, docGuid } = note;
  const [{ docApi, certApi }] = useState(() => getNoteKbServices(store, note));
  const [remembered] = useState(() => store.getCertPassword(kbGuid));
  const [asks, setAsks] = useState(!remembered);
  const [password, setPassword] = useState("");
  const [error, setError] = useState("");
  const [hint, setHint] = useState("");
  const [lacksCert, setLacksCert] = useState(false);
  const [busy, setBusy] = useState(false);
  const field = useRef<HTMLInputElement>(null);
  const isGone = useRef(false);

  const readCert = () => {
    const reading = certApi.getCert().then((cert) => {
      setHint(cert?.hint ?? "");
      setLacksCert(!cert && Boolean(store.kbs?.getKb(kbGuid)?.bizGuid));
    });
    logFailure(reading, "Failed to read the password's hint");
  };
  const unlock = (candidate: string) =>
    docApi
      .decryptDoc(docGuid, candidate)
      .then(async (didUnlock) => {
        store.setCertPassword(kbGuid, candidate);
        if (!isGone.current) onLoad();
        // No view will follow that locks it again.
        else if (didUnlock) await docApi.encryptDoc(docGuid);
      })
      .catch((err: unknown) => {
        setError(describeFailure(err));
        setAsks(true);
        setBusy(false);
        // Who has closed the dialog for the certificate tries the team's password here.
        readCert();
      });
  const submit = () => {
    if (!password || busy) return;
    setBusy(true);
    void unlock(password);
  };

  const start = useEffectEvent(() => {
    if (remembered) void unlock(remembered);
    readCert();
  });
  useEffect(() => {
    isGone.current = false;
    start();
    return () => void (isGone.current = true);
  }, []);

  // Also after a failed try: the field lost the focus while it was disabled, and the next word replaces the wrong one.
  useEffect(() => {
    if (!asks || busy) return;
    field.current?.focus();
    field.current?.select();
  }, [asks, busy]);
  useEffect(
    () =>
      addNoteCommandListener((guid, command) => {
        if (guid === docGuid && command === "focus") field.current?.focus();
        return undefined;
      }),
    [docGuid],
  );

  const prompt = text("message.kbCertPassword", { name: store.kbs?.getKbName(text, kbGuid) ?? "" });
  return (
    <Centre className={className}>
      {lacksCert && (
        <TeamCertDialog
          kb={note}
          onDone={(created) => {
            setLacksCert(false);
            void unlock(created);
          }}
          onClose={() => setLacksCert(false)}
        />
      )}
      {asks ? (
        <Form>
          <Lock size={28} strokeWidth={1.5} />
          <h1>{extractNoteTitle(note)}</h1>
          <p>{prompt}</p>
          <div>
            <OrvInput
              type="password"
              value={password}
              disabled={busy}
              inputRef={field}
              inputProps={{ "aria-label": prompt, "aria-invalid": error !== "" }}
              onChange={({ target }) => {
                setPassword(target.value);
                setError("");
              }}
              onEnterInput={submit}
              // Here the hotkey rests, and no button brings the hidden panes back.
              onKeyDown={({ key }) => key === "Escape" && store.paneCount === 1 && store.setPaneCount(3)}
            />
            <FormHelperText error role="alert">
              {error}
            </FormHelperText>
          </div>
          <NormalButton fullWidth disabled={!password} loading={busy} onClick={submit}>
            {text("common.ok")}
          </NormalButton>
          <p>{text("message.kbCertHint", { hint })}</p>
        </Form>
      ) : (
        <DelayedRender timeout={300}>
          <ProgressRing size={60} icon={<Lock />} invert />
        </DelayedRender>
      )}
    </Centre>
  );
}

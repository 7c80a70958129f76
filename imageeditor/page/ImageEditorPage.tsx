import { useEffect, useLayoutEffect, useRef, useState } from "react";
import { Logger } from "../../base/index.ts";
import { localize } from "../ImageEditorLabels.ts";
import { type ImageEditor, ImageEditorWidget } from "../widget/ImageEditorWidget.tsx";
import { LockCover } from "./LockCover.tsx";
import { TitleBar } from "./TitleBar.tsx";

declare global {
  interface Window {
    /** The main process hands the picture over. */
    loadImage?: (request: { dataURI: string; imageName: string }) => Promise<void>;
    /** The main process could not hand the result to the note, and leaves this window open. */
    saveImageFailed?: () => void;
  }
}

const SELECTION_STYLE = { cornerSize: 20, rotatingPointOffset: 70 };
const PAINT_DELAY_MS = 50;

/** The window in which one picture of a note is edited. */
export function ImageEditorPage() {
  const { windowManager } = window.orvApp;
  const [{ dataURI, imageName }, setRequest] = useState({ dataURI: "", imageName: "" });
  const [isSaving, setSaving] = useState(false);
  const [failure, setFailure] = useState("");
  const editor = useRef<ImageEditor>(null);
  const prompt = useRef<HTMLDialogElement>(null);
  const saveButton = useRef<HTMLButtonElement>(null);
  /** The changes are on their way to the note, or given up. */
  const mayClose = useRef(false);

  useLayoutEffect(() => {
    window.loadImage = async (request) => setRequest(request);
    window.saveImageFailed = () => {
      mayClose.current = false;
      setSaving(false);
      setFailure("DeliveryFailed");
    };
    return () => {
      delete window.loadImage;
      delete window.saveImageFailed;
    };
  }, []);

  useEffect(() => {
    const holdsChanges = () => !mayClose.current && editor.current?.isEmptyUndoStack() === false;
    const askPerson = () => {
      if (document.querySelector("dialog:modal")) return;
      prompt.current?.showModal();
      saveButton.current?.focus();
    };
    // The system's frame asks nobody.
    const holdOpen = (event: BeforeUnloadEvent) => {
      if (!holdsChanges()) return;
      event.preventDefault();
      askPerson();
    };
    window.addEventListener("beforeunload", holdOpen);
    window.pageEnding = {
      mayEnd: async () => {
        if (!holdsChanges()) return "yes";
        askPerson();
        return "asks";
      },
      end: async () => void (mayClose.current = true),
    };
    return () => window.removeEventListener("beforeunload", holdOpen);
  }, []);

  const close = () => {
    mayClose.current = true;
    windowManager.closeWindow();
  };

  const send = (edited: ImageEditor) => {
    try {
      windowManager.sendMessage("saveImage", edited.toDataURL());
      mayClose.current = true;
    } catch (err) {
      Logger.error("failed to export the picture", { err });
      setSaving(false);
      setFailure("ExportFailed");
    }
  };

  const finish = () => {
    prompt.current?.close();
    if (isSaving) return;
    if (!editor.current || editor.current.isEmptyUndoStack()) return close();
    const edited = editor.current;
    setSaving(true);
    setFailure("");
    // A photo takes seconds to encode, so the button says so first.
    setTimeout(() => send(edited), PAINT_DELAY_MS);
  };

  return (
    <>
      {dataURI && (
        <>
          <TitleBar onClose={() => windowManager.closeWindow()} />
          <div className="finish-row">
            {failure && <span role="alert">{localize(failure)}</span>}
            <button type="button" className="primary" onClick={finish}>
              {localize(isSaving ? "Saving" : "Finish")}
            </button>
          </div>
          <main inert={isSaving}>
            <ImageEditorWidget
              includeUI={{
                loadImage: { path: dataURI, name: imageName || "Image" },
                uiSize: { width: "100%", height: "100%" },
                menuBarPosition: "right",
              }}
              selectionStyle={SELECTION_STYLE}
              onCreate={(created) => (editor.current = created)}
              onUndoStackChanged={() => setFailure("")}
              onDestroy={() => (editor.current = null)}
            />
          </main>
        </>
      )}
      <dialog ref={prompt} className="close-prompt" aria-label={localize("IsSaveImage")}>
        <p>{localize("IsSaveImage")}</p>
        <div>
          <button type="button" onClick={() => prompt.current?.close()}>
            {localize("Cancel")}
          </button>
          <button type="button" onClick={close}>
            {localize("Discard")}
          </button>
          <button ref={saveButton} type="button" className="primary" onClick={finish}>
            {localize("Save")}
          </button>
        </div>
      </dialog>
      <LockCover />
    </>
  );
}

import { useEffect, useEffectEvent, useState } from "react";
import { localize } from "../ImageEditorLabels.ts";
import { EditSession } from "../model/EditSession.ts";
import type { SelectionStyle } from "../model/gestures.ts";
import { decodePicture, Painter } from "./Painter.ts";
import { measureText } from "./textLayout.ts";
import "./widget.css";
import { Workbench } from "./Workbench.tsx";

/** What the widget's host may ask. A text being typed, and a crop box or a mask being placed, count as done. */
export interface ImageEditor {
  /** Whether the picture is as it was loaded. */
  isEmptyUndoStack(): boolean;
  /** A PNG at the picture's own resolution, whatever the zoom. */
  toDataURL(): string;
}

interface ImageEditorWidgetProps {
  /** The picture's address. Only the first one counts. */
  path: string;
  selectionStyle: SelectionStyle;
  /** Once the picture is shown. */
  onCreate: (editor: ImageEditor) => void;
  onDestroy: () => void;
}

/** Edits one picture, and fills its parent. */
export function ImageEditorWidget({ path, selectionStyle, onCreate, onDestroy }: ImageEditorWidgetProps) {
  const [firstPath] = useState(path);
  const [loaded, setLoaded] = useState<{ session: EditSession; painter: Painter } | "failed">();

  const start = useEffectEvent((original: HTMLCanvasElement) => {
    const session = new EditSession(original, measureText);
    const painter = new Painter(original);
    setLoaded({ session, painter });
    onCreate({
      isEmptyUndoStack() {
        session.finishTyping();
        return !session.history.isChanged && !session.cropBox;
      },
      toDataURL() {
        session.applyCrop();
        // Its menu shows a mask half transparent. Saved as it lies, it would hide the picture.
        while (session.menu === "mask" && session.pendingMask) session.applyMask();
        return painter.toDataURL(session.picture);
      },
    });
  });
  const end = useEffectEvent(onDestroy);

  useEffect(() => {
    let isMounted = true;
    decodePicture(firstPath).then(
      (original) => isMounted && start(original),
      () => setLoaded("failed"),
    );
    return () => {
      isMounted = false;
      end();
    };
  }, [firstPath]);

  if (loaded !== "failed") return loaded && <Workbench {...loaded} selectionStyle={selectionStyle} />;
  return (
    <p role="alert" className="load-failure">
      {localize("LoadFailed")}
    </p>
  );
}

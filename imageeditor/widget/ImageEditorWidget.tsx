import { reaction } from "mobx";
import { type Ref, useEffect, useEffectEvent, useImperativeHandle, useLayoutEffect, useRef, useState } from "react";
import { Emitter, Owner } from "../../base/index.ts";
import { localize } from "../ImageEditorLabels.ts";
import { EditSession } from "../model/EditSession.ts";
import { decodePicture, Painter } from "./Painter.ts";
import { measureText } from "./textLayout.ts";
import "./widget.css";
import { bindEventProps, type EventProps, type WidgetEvents, type WidgetOptions } from "./widgetOptions.ts";
import { Workbench } from "./Workbench.tsx";

/** What the widget's host may ask. A text being typed, and a crop box or a mask being placed, count as done. */
export interface ImageEditor {
  /** Whether the picture is as it was loaded. */
  isEmptyUndoStack(): boolean;
  /** A PNG at the picture's own resolution, whatever the zoom. */
  toDataURL(): string;
}

export interface ImageEditorWidgetHandle {
  /** Null until the picture is shown. */
  getInstance(): ImageEditor | null;
  getRootElement(): HTMLElement | null;
}

/** Of the options only the first ones count; the handlers may change. */
interface ImageEditorWidgetProps extends WidgetOptions, EventProps {
  ref?: Ref<ImageEditorWidgetHandle>;
  /** Once the picture is shown. */
  onCreate?: (editor: ImageEditor) => void;
  onDestroy?: () => void;
}

function createEditor(session: EditSession, painter: Painter): ImageEditor {
  return {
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
  };
}

/** Edits one picture. It follows its root element's size by itself. */
export function ImageEditorWidget({ ref, includeUI, selectionStyle, ...props }: ImageEditorWidgetProps) {
  const { onCreate, onDestroy, ...handlers } = props;
  const [options] = useState({ includeUI, selectionStyle });
  const [events] = useState(() => new Emitter<WidgetEvents>());
  const [loaded, setLoaded] = useState<{ session: EditSession; painter: Painter } | "failed">();
  const rootEl = useRef<HTMLDivElement>(null);
  const imageEditorInst = useRef<ImageEditor>(null);
  useImperativeHandle(ref, () => ({
    getInstance: () => imageEditorInst.current,
    getRootElement: () => rootEl.current,
  }));
  useLayoutEffect(() => bindEventProps(events, handlers));

  const start = useEffectEvent((original: HTMLCanvasElement, lifetime: Owner) => {
    const session = new EditSession(original, measureText);
    const painter = new Painter(original);
    const { history } = session;
    const report = (name: keyof WidgetEvents, count: () => number) =>
      lifetime.own(reaction(count, (length) => events.emit(name, length)));
    report("undoStackChanged", () => history.index);
    report("redoStackChanged", () => history.steps.length - 1 - history.index);
    session.openMenu(options.includeUI.initMenu ?? null);
    setLoaded({ session, painter });
    imageEditorInst.current = createEditor(session, painter);
    onCreate?.(imageEditorInst.current);
  });
  const end = useEffectEvent(() => onDestroy?.());

  useEffect(() => {
    const lifetime = new Owner();
    let isMounted = true;
    decodePicture(options.includeUI.loadImage.path).then(
      (original) => isMounted && start(original, lifetime),
      () => setLoaded("failed"),
    );
    return () => {
      isMounted = false;
      lifetime.dispose();
      imageEditorInst.current = null;
      end();
    };
  }, [options]);

  return (
    <div ref={rootEl} style={options.includeUI.uiSize ?? { width: "100%", height: "100%" }}>
      {loaded === "failed" ? (
        <p role="alert" className="load-failure">
          {localize("LoadFailed")}
        </p>
      ) : (
        loaded && <Workbench {...loaded} {...options} />
      )}
    </div>
  );
}

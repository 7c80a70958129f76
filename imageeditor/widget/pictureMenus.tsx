// The menus that change the picture as a whole.
import { ArrowLeftRight, ArrowUpDown, RefreshCcw, RotateCcw, RotateCw } from "lucide-react";
import { observer } from "mobx-react-lite";
import { type SubmitEvent, useState } from "react";
import { localize } from "../ImageEditorLabels.ts";
import type { EditSession } from "../model/EditSession.ts";
import type { Size } from "../model/geometry.ts";
import { flip, MAX_SIDE, resetFlip, resize } from "../model/Picture.ts";
import { Check, Range, ToolButton } from "./controls.tsx";

export interface MenuProps {
  session: EditSession;
}

function ResizeForm({ session, size }: MenuProps & { size: Size }) {
  const [typed, setTyped] = useState({ width: String(size.width), height: String(size.height) });
  const [isLocked, setLocked] = useState(true);

  const change = (side: keyof Size, text: string, keepsRatio = isLocked) => {
    const other = side === "width" ? "height" : "width";
    const matching = Math.max(Math.round((Number(text) * size[other]) / size[side]), 1);
    setTyped({ ...typed, [side]: text, ...(keepsRatio && { [other]: String(matching) }) });
  };
  const lock = (on: boolean) => {
    setLocked(on);
    change("width", typed.width, on);
  };
  const apply = (event: SubmitEvent) => {
    event.preventDefault();
    const [width, height] = [Number(typed.width), Number(typed.height)];
    if (width !== size.width || height !== size.height)
      session.commit(resize(session.picture, { width, height }), "Resize", `${width} × ${height}`);
    session.openMenu(null);
  };

  return (
    <form onSubmit={apply}>
      {(["width", "height"] as const).map((side) => (
        <label key={side} className="field">
          {localize(side === "width" ? "Width" : "Height")}
          <input
            type="number"
            required
            min={1}
            max={MAX_SIDE}
            value={typed[side]}
            onChange={({ target }) => change(side, target.value)}
          />
        </label>
      ))}
      <Check label="LockAspectRatio" checked={isLocked} onChange={lock} />
      <div className="actions">
        <button className="primary">{localize("Apply")}</button>
        <ToolButton label="Cancel" onClick={() => session.openMenu(null)} />
      </div>
    </form>
  );
}

export const ResizeMenu = observer(function ResizeMenu({ session }: MenuProps) {
  const { size } = session;
  return <ResizeForm key={`${size.width} ${size.height}`} session={session} size={size} />;
});

const RATIOS = { Custom: null, Square: 1, "3:2": 3 / 2, "4:3": 4 / 3, "5:4": 5 / 4, "7:5": 7 / 5, "16:9": 16 / 9 };

export const CropMenu = observer(function CropMenu({ session }: MenuProps) {
  return (
    <>
      <div className="choices">
        {Object.entries(RATIOS).map(([label, ratio]) => (
          <ToolButton
            key={label}
            label={label}
            pressed={ratio === session.cropRatio}
            onClick={() => session.setCropRatio(ratio)}
          />
        ))}
      </div>
      <p>{localize("CropHint")}</p>
      <div className="actions">
        <button type="button" className="primary" disabled={!session.cropBox} onClick={() => session.applyCrop()}>
          {localize("Apply")}
        </button>
        <ToolButton label="Cancel" onClick={() => session.openMenu(null)} />
      </div>
    </>
  );
});

export const FlipMenu = observer(function FlipMenu({ session }: MenuProps) {
  const { picture } = session;
  return (
    <div className="choices">
      <ToolButton
        label="FlipX"
        icon={<ArrowLeftRight />}
        onClick={() => session.commit(flip(picture, "x"), "Flip", "FlipX")}
      />
      <ToolButton
        label="FlipY"
        icon={<ArrowUpDown />}
        onClick={() => session.commit(flip(picture, "y"), "Flip", "FlipY")}
      />
      <ToolButton
        label="Reset"
        icon={<RefreshCcw />}
        disabled={!picture.flipped.x && !picture.flipped.y}
        onClick={() => session.commit(resetFlip(picture), "Flip", "Reset")}
      />
    </div>
  );
});

export const RotateMenu = observer(function RotateMenu({ session }: MenuProps) {
  const { picture } = session;
  const turnTo = (angle: number, isFinal: boolean) => {
    if (isFinal) session.commit({ ...picture, angle }, "Rotate", `${angle}°`);
    else session.preview({ ...picture, angle });
  };
  const turnBy = (step: number) => turnTo(((picture.angle + step) % 360) + 0, true);
  return (
    <>
      <div className="choices">
        <ToolButton label="-90°" icon={<RotateCcw />} onClick={() => turnBy(-90)} />
        <ToolButton label="90°" icon={<RotateCw />} onClick={() => turnBy(90)} />
      </div>
      <Range label="RotateAngle" min={-360} max={360} value={picture.angle} onChange={turnTo} />
    </>
  );
});

export const HistoryMenu = observer(function HistoryMenu({ session }: MenuProps) {
  const { steps, index: current } = session.history;
  return (
    <ol className="history">
      {steps.map(({ title, detail }, index) => (
        <li key={index} className={index > current ? "undone" : undefined}>
          <button type="button" aria-current={index === current} onClick={() => session.goTo(index)}>
            {localize(title)}
            {detail && ` (${localize(detail)})`}
          </button>
        </li>
      ))}
    </ol>
  );
});

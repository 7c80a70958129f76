// The menus that put something on the picture, and style it while it is selected.
import {
  Bold,
  Circle,
  ImagePlus,
  Italic,
  Signature,
  Slash,
  Square,
  TextAlignCenter,
  TextAlignEnd,
  TextAlignStart,
  Triangle,
  Underline,
} from "lucide-react";
import { observer } from "mobx-react-lite";
import { useRef, useState } from "react";
import { isDrawableBlob } from "../../base/index.ts";
import { localize } from "../ImageEditorLabels.ts";
import type { IconName } from "../model/PictureObject.ts";
import { ColorPicker, Range, ToolButton } from "./controls.tsx";
import { ICON_PATHS, ICON_SIDE } from "./iconPaths.ts";
import { decodePicture, type Painter } from "./Painter.ts";
import type { MenuProps } from "./pictureMenus.tsx";

type LoadingMenuProps = MenuProps & { painter: Painter };

function LoadButton({ session, painter, kind, label }: LoadingMenuProps & { kind: "image" | "mask"; label: string }) {
  const picker = useRef<HTMLInputElement>(null);
  const [hasFailed, setFailed] = useState(false);

  const load = async (input: HTMLInputElement) => {
    const file = input.files?.[0];
    if (!file) return;
    const url = URL.createObjectURL((await isDrawableBlob(file)) ? file : new Blob());
    // Or the same file could not be chosen twice.
    input.value = "";
    const image = await decodePicture(url).catch(() => null);
    URL.revokeObjectURL(url);
    setFailed(!image);
    if (image) session.addImage(kind, painter.addImage(image), image);
  };

  return (
    <>
      <ToolButton label={label} icon={<ImagePlus />} onClick={() => picker.current?.click()} />
      <input ref={picker} type="file" accept="image/*" hidden onChange={({ target }) => void load(target)} />
      {hasFailed && <p role="alert">{localize("LoadFailed")}</p>}
    </>
  );
}

export const DrawMenu = observer(function DrawMenu({ session }: MenuProps) {
  const { isStraight } = session.tools;
  const style = session.styles.draw;
  return (
    <>
      <div className="choices">
        <ToolButton
          label="Free"
          icon={<Signature />}
          pressed={!isStraight}
          onClick={() => session.chooseTool({ isStraight: false })}
        />
        <ToolButton
          label="Straight"
          icon={<Slash />}
          pressed={isStraight}
          onClick={() => session.chooseTool({ isStraight: true })}
        />
      </div>
      <ColorPicker
        label="Color"
        value={style.color}
        onChange={(color, isFinal) => session.setStyle("draw", { color }, isFinal)}
      />
      <Range
        label="DrawRange"
        min={1}
        max={100}
        value={style.strokeWidth}
        onChange={(strokeWidth, isFinal) => session.setStyle("draw", { strokeWidth }, isFinal)}
      />
    </>
  );
});

const SHAPES = [
  ["Rectangle", Square],
  ["Circle", Circle],
  ["Triangle", Triangle],
] as const;

export const ShapeMenu = observer(function ShapeMenu({ session }: MenuProps) {
  const style = session.styles.shape;
  return (
    <>
      <div className="choices">
        {SHAPES.map(([shape, Icon]) => (
          <ToolButton
            key={shape}
            label={shape}
            icon={<Icon />}
            pressed={shape === session.tools.shape}
            onClick={() => session.chooseTool({ shape })}
          />
        ))}
      </div>
      {(["fill", "stroke"] as const).map((part) => (
        <ColorPicker
          key={part}
          label={part === "fill" ? "Fill" : "Stroke"}
          value={style[part]}
          onChange={(color, isFinal) => session.setStyle("shape", { [part]: color }, isFinal)}
          onClear={() => session.setStyle("shape", { [part]: null })}
        />
      ))}
      <Range
        label="Stroke"
        min={1}
        max={100}
        value={style.strokeWidth}
        onChange={(strokeWidth, isFinal) => session.setStyle("shape", { strokeWidth }, isFinal)}
      />
    </>
  );
});

export const IconMenu = observer(function IconMenu({ session, painter }: LoadingMenuProps) {
  return (
    <>
      <div className="choices">
        {(Object.keys(ICON_PATHS) as IconName[]).map((icon) => (
          <ToolButton
            key={icon}
            label={icon}
            icon={
              <svg aria-hidden viewBox={`0 0 ${ICON_SIDE} ${ICON_SIDE}`}>
                <path d={ICON_PATHS[icon]} fill="currentColor" fillRule="evenodd" />
              </svg>
            }
            pressed={icon === session.tools.icon}
            onClick={() => session.chooseTool({ icon })}
          />
        ))}
      </div>
      <LoadButton session={session} painter={painter} kind="image" label="CustomIcon" />
      <ColorPicker
        label="Color"
        value={session.styles.icon.color}
        onChange={(color, isFinal) => session.setStyle("icon", { color }, isFinal)}
      />
    </>
  );
});

const EMPHASES = [
  ["bold", "Bold", Bold],
  ["italic", "Italic", Italic],
  ["underline", "Underline", Underline],
] as const;

const ALIGNMENTS = [
  ["left", "Left", TextAlignStart],
  ["center", "Center", TextAlignCenter],
  ["right", "Right", TextAlignEnd],
] as const;

export const TextMenu = observer(function TextMenu({ session }: MenuProps) {
  const style = session.styles.text;
  return (
    <>
      {/* The caret stays in the text that is being typed. */}
      <div className="choices" onMouseDown={(event) => event.preventDefault()}>
        {EMPHASES.map(([name, label, Icon]) => (
          <ToolButton
            key={name}
            label={label}
            icon={<Icon />}
            pressed={style[name]}
            onClick={() => session.setStyle("text", { [name]: !style[name] })}
          />
        ))}
        {ALIGNMENTS.map(([align, label, Icon]) => (
          <ToolButton
            key={align}
            label={label}
            icon={<Icon />}
            pressed={align === style.align}
            onClick={() => session.setStyle("text", { align })}
          />
        ))}
      </div>
      <ColorPicker
        label="Color"
        value={style.color}
        onChange={(color, isFinal) => session.setStyle("text", { color }, isFinal)}
      />
      <Range
        label="TextSize"
        min={8}
        max={300}
        value={style.fontSize}
        onChange={(fontSize, isFinal) => session.setStyle("text", { fontSize }, isFinal)}
      />
      <p>{localize("TextHint")}</p>
    </>
  );
});

export const MaskMenu = observer(function MaskMenu({ session, painter }: LoadingMenuProps) {
  return (
    <>
      <LoadButton session={session} painter={painter} kind="mask" label="LoadMaskImage" />
      <p>{localize("MaskHint")}</p>
      <button type="button" className="primary" disabled={!session.pendingMask} onClick={() => session.applyMask()}>
        {localize("Apply")}
      </button>
    </>
  );
});

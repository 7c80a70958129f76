import { type ComponentProps, type ReactNode, useEffect, useEffectEvent, useRef, useState } from "react";
import { localize } from "../ImageEditorLabels.ts";

interface ToolButtonProps {
  label: string;
  icon?: ReactNode;
  /** The label is then only the tooltip. */
  iconOnly?: boolean;
  pressed?: boolean;
  disabled?: boolean;
  onClick: () => void;
}

export function ToolButton({ label, icon, iconOnly, pressed, disabled, onClick }: ToolButtonProps) {
  const text = localize(label);
  const name = iconOnly ? { title: text, "aria-label": text } : {};
  return (
    <button type="button" className="tool" {...name} aria-pressed={pressed} disabled={disabled} onClick={onClick}>
      {icon}
      {!iconOnly && text}
    </button>
  );
}

/** Hears of every value on the way, and with `isFinal` of the one at which the user lets go. */
type Report<Value> = (value: Value, isFinal: boolean) => void;

type DraggedInputProps = Omit<ComponentProps<"input">, "value"> & { value: string; report: Report<string> };

/** React's `onChange` fires all along a drag; only the element's own "change" tells of its end. */
function DraggedInput({ value, report, ...props }: DraggedInputProps) {
  const input = useRef<HTMLInputElement>(null);
  const [dragged, setDragged] = useState<string>();
  const finish = useEffectEvent((final: string) => {
    setDragged(undefined);
    report(final, true);
  });
  useEffect(() => {
    const element = input.current;
    const onChange = () => element && finish(element.value);
    element?.addEventListener("change", onChange);
    return () => element?.removeEventListener("change", onChange);
  }, []);

  const follow = (next: string) => {
    setDragged(next);
    report(next, false);
  };
  const shown = dragged ?? value;
  return (
    <>
      <input
        {...props}
        ref={input}
        value={shown}
        onChange={({ target }) => follow(target.value)}
        onBlur={() => setDragged(undefined)}
      />
      {props.type === "range" && <output aria-hidden>{shown}</output>}
    </>
  );
}

interface RangeProps {
  label: string;
  min: number;
  max: number;
  value: number;
  onChange: Report<number>;
}

export function Range({ label, min, max, value, onChange }: RangeProps) {
  return (
    <div className="range">
      <span aria-hidden>{localize(label)}</span>
      <DraggedInput
        type="range"
        aria-label={localize(label)}
        min={min}
        max={max}
        value={String(Math.round(value))}
        report={(text, isFinal) => onChange(Number(text), isFinal)}
      />
    </div>
  );
}

const SWATCHES = ["#000000", "#ffffff", "#ff4040", "#ff9500", "#ffd60a", "#30c158", "#448aff", "#af52de"];

interface ColorPickerProps {
  label: string;
  value: string | null;
  onChange: Report<string>;
  /** Offers "no colour". */
  onClear?: () => void;
}

export function ColorPicker({ label, value, onChange, onClear }: ColorPickerProps) {
  const none = localize("NoColor");
  return (
    <fieldset className="colors">
      <legend>{localize(label)}</legend>
      {onClear && (
        <button type="button" className="none" title={none} aria-label={none} aria-pressed={!value} onClick={onClear} />
      )}
      {SWATCHES.map((color) => (
        <button
          key={color}
          type="button"
          aria-label={color}
          aria-pressed={color === value}
          style={{ background: color }}
          onClick={() => onChange(color, true)}
        />
      ))}
      <DraggedInput type="color" aria-label={localize("Custom")} value={value ?? "#ffffff"} report={onChange} />
    </fieldset>
  );
}

export function Check({
  label,
  checked,
  onChange,
}: {
  label: string;
  checked: boolean;
  onChange: (on: boolean) => void;
}) {
  return (
    <label className="check">
      <input type="checkbox" checked={checked} onChange={({ target }) => onChange(target.checked)} />
      {localize(label)}
    </label>
  );
}

import { omit } from "es-toolkit";
import { observer } from "mobx-react-lite";
import { localize } from "../ImageEditorLabels.ts";
import { BLEND_MODES, type BlendMode, type Filters, PLAIN_FILTERS } from "../model/filters.ts";
import { Check, ColorPicker, Range } from "./controls.tsx";
import type { MenuProps } from "./pictureMenus.tsx";

interface Setting {
  amount?: number;
  color?: string;
  mode?: BlendMode;
}

type AdjustableName = Exclude<keyof Filters, (typeof PLAIN_FILTERS)[number]>;
type Adjustable = {
  [Name in AdjustableName]: { name: Name; start: Filters[Name]; range?: { label: string; min: number; max: number } };
}[AdjustableName];

const ADJUSTABLE: Adjustable[] = [
  { name: "RemoveWhite", start: { amount: 30 }, range: { label: "Distance", min: 0, max: 255 } },
  { name: "Brightness", start: { amount: 40 }, range: { label: "Brightness", min: -255, max: 255 } },
  { name: "Noise", start: { amount: 60 }, range: { label: "Noise", min: 0, max: 500 } },
  { name: "Pixelate", start: { amount: 8 }, range: { label: "Pixelate", min: 2, max: 100 } },
  { name: "ColorFilter", start: { amount: 45, color: "#ffffff" }, range: { label: "Threshold", min: 0, max: 255 } },
  { name: "Tint", start: { amount: 30, color: "#448aff" }, range: { label: "Tint", min: 0, max: 100 } },
  { name: "Multiply", start: { color: "#ffd60a" } },
  { name: "Blend", start: { color: "#ff9500", mode: "Screen" } },
];

/** Up to this many pixels the filters are quick enough to follow a slider; a larger picture waits for its release. */
const LIVE_PIXELS = 2_000_000;

export const FilterMenu = observer(function FilterMenu({ session }: MenuProps) {
  const { picture } = session;
  const { filters } = picture;
  const { width, height } = session.history.original.frame;

  const set = (name: keyof Filters, setting: Setting | true | undefined, isFinal = true) => {
    const changed = { ...picture, filters: setting ? { ...filters, [name]: setting } : omit(filters, [name]) };
    if (isFinal) session.commit(changed, name, setting ? "Apply" : "Remove");
    else if (width * height <= LIVE_PIXELS) session.preview(changed);
  };

  const renderAdjustable = ({ name, start, range }: Adjustable) => {
    const setting: Setting | undefined = filters[name];
    const adjust = (change: Setting, isFinal?: boolean) => set(name, { ...setting, ...change }, isFinal);
    return (
      <div key={name} className="filter">
        <Check label={name} checked={setting !== undefined} onChange={(on) => set(name, on ? start : undefined)} />
        {range && setting?.amount !== undefined && (
          <Range {...range} value={setting.amount} onChange={(amount, isFinal) => adjust({ amount }, isFinal)} />
        )}
        {setting?.color && (
          <ColorPicker label="Color" value={setting.color} onChange={(color, isFinal) => adjust({ color }, isFinal)} />
        )}
        {setting?.mode && (
          <select
            aria-label={localize("BlendColor")}
            value={setting.mode}
            onChange={({ target }) => adjust({ mode: target.value as BlendMode })}
          >
            {Object.keys(BLEND_MODES).map((mode) => (
              <option key={mode} value={mode}>
                {localize(mode)}
              </option>
            ))}
          </select>
        )}
      </div>
    );
  };

  return (
    <>
      <div className="plain-filters">
        {PLAIN_FILTERS.map((name) => (
          <Check key={name} label={name} checked={name in filters} onChange={(on) => set(name, on || undefined)} />
        ))}
      </div>
      {ADJUSTABLE.map(renderAdjustable)}
    </>
  );
});

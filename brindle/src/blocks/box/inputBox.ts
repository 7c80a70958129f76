import { isPlainObject } from "es-toolkit";
import { assert } from "../../../../commons/index.ts";
import type { BoxClass, BoxInputChild } from "./BoxClass.ts";
import { asList, asSize, asText } from "./storedFields.ts";

/** A form control that a host puts into a note, and changes with `updateBoxData`. */
export const inputBox: BoxClass = {
  createNode(_editor, data) {
    const control: BoxInputChild = {
      type: "input",
      inputId: asText(data.inputId),
      inputType: asText(data.inputType),
      value: asText(data.value),
      items: asList(data.items)
        .filter(isPlainObject)
        .map((item) => ({ value: asText(item.value), text: asText(item.text) })),
      classes: asList(data.classes).map(asText),
      width: asSize(data.width),
      checked: Boolean(data.checked),
      disabled: Boolean(data.disabled),
      placeholder: asText(data.placeholder),
      inlineStyle: asText(data.inlineStyle),
    };
    assert(control.inputId && control.inputType, "an input box needs inputId and inputType");
    const label = asText(data.label);
    return {
      classes: ["editor-box-input", `editor-box-input-${control.inputType.replace(/\W/g, "-")}`],
      children: label ? [{ type: "text", text: label }, control] : [control],
    };
  },

  handleBoxClicked: (editor, data, _block, event) => editor.callbacks.onInputClicked?.(editor, data, event),
};

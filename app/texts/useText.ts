import { useMemo } from "react";
import { useIntl } from "react-intl";
import { type Text, textOf } from "./intl.ts";

/** `const text = useText(); text("noteList.count", { count })`. The function keeps its identity between renders. */
export function useText(): Text {
  const formatter = useIntl();
  return useMemo(() => textOf(formatter), [formatter]);
}

import { lazy, Suspense } from "react";
import type { TemplatesDialogProps } from "./TemplatesDialog.tsx";

const TemplatesDialog = lazy(async () => ({ default: (await import("./TemplatesDialog.tsx")).TemplatesDialog }));

export function LazyTemplatesDialog(props: TemplatesDialogProps) {
  return (
    <Suspense>
      <TemplatesDialog {...props} />
    </Suspense>
  );
}

import { lazyComponent } from "../../uikit/lazyComponent.ts";

export const LazyTemplatesDialog = lazyComponent(async () => (await import("./TemplatesDialog.tsx")).TemplatesDialog);

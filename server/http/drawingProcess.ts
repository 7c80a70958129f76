// A process that checks one large drawing and ends.
import { readFileSync } from "node:fs";
import { isDrawableFile } from "../../base/index.ts";
import { limitOwnTime } from "../limitOwnTime.ts";

limitOwnTime();

process.once("message", (path: string) => {
  process.send?.(isDrawableFile(readFileSync(path)), () => process.exit());
});

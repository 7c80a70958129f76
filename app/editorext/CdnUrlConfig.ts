import type { ScriptAddresses } from "../../brindle/index.ts";

/**
 * The diagram editor and the PlantUML server are outside services that get to read the diagrams. They are build settings,
 * and empty by default. The editor's other scripts are the build's copies (`packagedScripts.ts`).
 */
export const CdnUrlConfig: ScriptAddresses = {
  drawioIframe: import.meta.env.VITE_DRAWIO_URL,
  plantuml: import.meta.env.VITE_PLANTUML_URL,
};

import { useText } from "../texts/useText.ts";
import { ErrorPanel } from "../uikit/feedback/ErrorPanel.tsx";

/** In place of a note that could not be loaded; it unfolds to say why. */
export function LoadErrorPanel({ error, advice }: { error: Error; advice?: string }) {
  const text = useText();
  const image = `${window.orvApp.getResourcesPath()}/images/svg/unable-open-note.svg`;
  return <ErrorPanel error={error} message={text("error.unableLoadNote")} advice={advice} image={image} />;
}

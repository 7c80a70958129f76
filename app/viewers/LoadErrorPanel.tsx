import { useText } from "../texts/useText.ts";
import { ErrorPanel } from "../uikit/feedback/ErrorPanel.tsx";

/** In place of a note that could not be loaded; it unfolds to say why. */
export function LoadErrorPanel({ error }: { error: Error }) {
  const text = useText();
  const image = `${window.orvApp.getResourcesPath()}/images/svg/unable-open-note.svg`;
  return <ErrorPanel error={error} message={text("error.unableLoadNote")} image={image} />;
}

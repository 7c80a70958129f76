import Divider from "@mui/material/Divider";
import MenuItem from "@mui/material/MenuItem";
import { observer } from "mobx-react-lite";
import { saveImageToFile } from "../../uikit/imageViewer/download.ts";
import type { MessageId } from "../../texts/AppMessages.ts";
import { useText } from "../../texts/useText.ts";
import { setNoteCoverImage } from "../../store/notes/setNoteCoverImage.ts";
import { ContextMenu } from "../../uikit/controls/ContextMenu.tsx";
import type { LegacyView } from "./LegacyView.ts";

/** The menu of a right click in a legacy note's page. */
export const PageContextMenu = observer(function PageContextMenu({ view }: { view: LegacyView }) {
  const text = useText();
  if (!view.contextMenu) return null;
  const { clientX, clientY, isCanCopy, img } = view.contextMenu;
  const { kbGuid, docGuid } = view.props.note;
  const close = () => view.setContextMenu(undefined);
  const entry = (id: MessageId, run: () => unknown, disabled = false) => {
    const choose = () => {
      close();
      run();
    };
    return (
      <MenuItem disabled={disabled} onClick={choose}>
        {text(id)}
      </MenuItem>
    );
  };

  return (
    <ContextMenu id="context-menu-normal-note-view" position={{ left: clientX, top: clientY }} onClose={close}>
      {entry("note.menu.copy", () => view.send("copy", {}), !isCanCopy)}
      {!view.isReadOnly && entry("note.menu.cut", () => view.send("cut", {}), !isCanCopy)}
      {!view.isReadOnly && entry("note.menu.paste", () => view.send("paste", {}))}
      {img && <Divider />}
      {img && entry("note.menu.saveImage", () => saveImageToFile(img.src))}
      {img && <Divider />}
      {img &&
        entry(
          "note.menu.setCoverImage",
          () => setNoteCoverImage(view.store.requireUser(), kbGuid, docGuid, img.src),
          !view.mayEdit,
        )}
    </ContextMenu>
  );
});

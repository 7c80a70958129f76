import Divider from "@mui/material/Divider";
import MenuItem from "@mui/material/MenuItem";
import { useText } from "../../texts/useText.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { SubMenuPopover } from "../../uikit/feedback/SubMenuPopover.tsx";
import { toastOnError } from "../../uikit/notices/toast.ts";
import type { ImportFileType } from "./importFiles.tsx";

const KINDS: ImportFileType[] = ["Markdown", "Word", "Html", "Txt"];

/** The imports in a folder's context menu. A browser has no paths to read, so there it is one disabled entry. */
export function ImportSubMenu({ location, onClose }: { location: string; onClose: () => void }) {
  const text = useText();
  const { kb } = useAppStore();

  const start = (kind: ImportFileType) => {
    onClose();
    if (kb)
      toastOnError(import("./importFiles.tsx").then((tools) => tools.importFilesToFolder({ kb, location }, kind)));
  };

  return (
    <>
      <Divider />
      {window.orvApp.isDesktopApp ? (
        <SubMenuPopover rootOpen formatId="folderMenu.import">
          {KINDS.map((kind) => (
            <MenuItem key={kind} onClick={() => start(kind)}>
              {text(`folderMenu.import${kind}`)}
            </MenuItem>
          ))}
        </SubMenuPopover>
      ) : (
        <MenuItem disabled>{text("folderMenu.import")}</MenuItem>
      )}
    </>
  );
}

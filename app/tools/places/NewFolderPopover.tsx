import type { PopoverPosition } from "@mui/material/Popover";
import { toErrorMessage } from "../../../base/index.ts";
import { useText } from "../../texts/useText.ts";
import { toast } from "../../uikit/notices/toast.ts";
import { NamePopover } from "./NamePopover.tsx";

interface NewFolderPopoverProps {
  anchorPosition: PopoverPosition;
  /** Why the name is refused, or "". */
  verify: (name: string) => string;
  onSubmit: (name: string) => Promise<void>;
  onClose: () => void;
}

/** Asks for the name of a new folder. It also closes when the creation fails, and says so in a toast. */
export function NewFolderPopover({ onSubmit, ...popover }: NewFolderPopoverProps) {
  const text = useText();
  const report = (err: unknown) =>
    void toast.error(text("error.failedToCreateFolder", { message: toErrorMessage(err) }));
  return (
    <NamePopover
      id="new-folder-popover"
      title={text("title.new.folder")}
      onSubmit={(name) => onSubmit(name).catch(report)}
      {...popover}
    />
  );
}

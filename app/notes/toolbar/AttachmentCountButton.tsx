import { Paperclip } from "lucide-react";
import { useEffect, useState } from "react";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import { useCurrentNote } from "../../viewkit/NoteContext.ts";
import { useNoteKbServices } from "../../viewkit/useNoteKbServices.ts";
import { ToolbarButton } from "./ToolbarButton.tsx";

/** Opens the attachments of the page's note, and shows how many there are. */
export function AttachmentCountButton(button: { active: boolean; onClick: () => void }) {
  const note = useCurrentNote();
  const { attachmentApi } = useNoteKbServices();
  const [count, setCount] = useState(0);
  // Adding and removing an attachment replace the note's record.
  useEffect(() => {
    const reading = attachmentApi.getDocAttachments(note.docGuid).then(({ length }) => setCount(length));
    logFailure(reading, "Failed to count the attachments");
  }, [attachmentApi, note, button.active]);

  return (
    <ToolbarButton tipId="toolbar.attachment" count={count} {...button}>
      <Paperclip />
    </ToolbarButton>
  );
}

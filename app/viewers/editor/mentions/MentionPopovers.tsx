import Button from "@mui/material/Button";
import Popper from "@mui/material/Popper";
import { styled } from "@mui/material/styles";
import { observer } from "mobx-react-lite";
import { useText } from "../../../texts/useText.ts";
import { logFailure } from "../../../uikit/notices/logFailure.ts";
import { keepFocus } from "../../../uikit/controls/keepFocus.ts";
import { floatingShadow } from "../../../uikit/theme/componentOverrides.ts";
import type { NoteMentions } from "./NoteMentions.ts";

const Bubble = styled(Popper)(({ theme }) => ({
  zIndex: 99,
  display: "flex",
  alignItems: "center",
  gap: 4,
  padding: "4px 6px 4px 12px",
  borderRadius: 8,
  fontSize: 13,
  color: theme.color.baseText,
  backgroundColor: theme.backgroundColor.popper,
  boxShadow: floatingShadow,
}));

/** A bubble above each mention that waits. It lies in the note's pane, so it hides with its tab, and takes no focus. */
export const MentionPopovers = observer(function MentionPopovers({ mentions }: { mentions: NoteMentions }) {
  const text = useText();
  const { notices } = mentions;
  return notices.entries.map((entry) => {
    const isQuestion = entry.type === "add";
    return (
      <Bubble
        key={entry.id}
        open={entry.ele.isConnected}
        disablePortal
        anchorEl={entry.ele}
        placement="top-start"
        role="status"
        onMouseDown={keepFocus}
      >
        {isQuestion ? text("tip.addNoteMember") : text("tip.sendMemberNotice", { seconds: entry.seconds })}
        {isQuestion && (
          <Button size="small" onClick={() => logFailure(mentions.addMember(entry), "Failed to invite a member")}>
            {text("button.add")}
          </Button>
        )}
        <Button size="small" onClick={() => mentions.cancel(entry)}>
          {text(isQuestion ? "button.cancel" : "tip.cancelNotice")}
        </Button>
      </Bubble>
    );
  });
});

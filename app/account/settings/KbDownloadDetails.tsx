import { styled } from "@mui/material/styles";
import { observer } from "mobx-react-lite";
import type { KbEntity } from "../../../sdk/index.ts";
import { useText } from "../../texts/useText.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { TextButton } from "../../uikit/controls/TextButton.tsx";
import { PopoverInfo } from "../../uikit/feedback/PopoverInfo.tsx";
import { ProgressLine } from "../../uikit/feedback/ProgressLine.tsx";

const Sections = styled("div")(({ theme }) => ({
  minWidth: 240,
  maxWidth: 320,
  maxHeight: 300,
  padding: "4px 16px 12px",
  overflowY: "auto",
  scrollbarWidth: "thin",
  fontSize: 12,
  "& h3": { margin: "10px 0 4px", color: theme.color.kbListSection, fontSize: 12, fontWeight: 600 },
  "& .progress-line": { flexDirection: "row-reverse", justifyContent: "space-between" },
}));

/** "Details", which lists how much of each knowledge base is at hand offline while it is pointed at. */
export const KbDownloadDetails = observer(function KbDownloadDetails() {
  const { kbs } = useAppStore();
  const text = useText();
  if (!kbs) return null;

  const section = (key: string, heading: string, list: KbEntity[]) => (
    <section key={key}>
      <h3>{heading}</h3>
      {list.map(({ kbGuid, dataProgress }) => (
        <ProgressLine
          key={kbGuid}
          text={kbs.getKbName(text, kbGuid) ?? ""}
          mark={dataProgress === 100 ? "done" : dataProgress}
        />
      ))}
    </section>
  );

  const details = (
    <Sections>
      {section("personal", text("common.personalNotes"), [kbs.personalKb])}
      {kbs.bizs.map((team) => team.kbs.length > 0 && section(team.biz.bizGuid, team.biz.name, team.kbs))}
      {section("payRead", text("groups.payRead"), kbs.payReadKbs)}
      {section("groups", text("groups.personal"), kbs.personalGroups)}
    </Sections>
  );
  return (
    <PopoverInfo placement="right-start" detailContent={details}>
      <TextButton className="popover-anchor">{text("common.details")}</TextButton>
    </PopoverInfo>
  );
});

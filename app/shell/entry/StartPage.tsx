import LinearProgress from "@mui/material/LinearProgress";
import { styled } from "@mui/material/styles";
import { useEffect, useState } from "react";
import { useText } from "../../texts/useText.ts";
import { DelayedRender } from "../../uikit/feedback/DelayedRender.tsx";
import { WindowHeader } from "../../uikit/window/WindowHeader.tsx";
import { findStartRoute } from "./findStartRoute.ts";
import { pushRoute } from "../../store/route.ts";

const Page = styled("div")({ display: "flex", flexDirection: "column", height: "100%" });
const Progress = styled(LinearProgress)({ width: "100%", maxWidth: 200, margin: "auto", borderRadius: 2 });

/** The first screen of every window. A fast start shows nothing of it. */
export function StartPage() {
  const text = useText();
  const [migrationPercent, setMigrationPercent] = useState(0);
  useEffect(() => void findStartRoute(setMigrationPercent).then(pushRoute), []);

  return (
    <Page>
      <WindowHeader withDragLayer />
      <DelayedRender timeout={100}>
        <Progress
          aria-label={text("common.loading")}
          variant={migrationPercent > 0 ? "determinate" : "indeterminate"}
          value={migrationPercent || undefined}
        />
      </DelayedRender>
    </Page>
  );
}

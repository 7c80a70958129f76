import LinearProgress from "@mui/material/LinearProgress";
import { styled } from "@mui/material/styles";
import { useEffect, useState } from "react";
import { useText } from "../../texts/useText.ts";
import { ConfirmDialog } from "../../uikit/dialogs/ConfirmDialog.tsx";
import { DelayedRender } from "../../uikit/feedback/DelayedRender.tsx";
import { WindowHeader } from "../../uikit/window/WindowHeader.tsx";
import { type AskToSwitch, findStartRoute } from "./findStartRoute.ts";
import { pushRoute } from "../../store/route.ts";

const Page = styled("div")({ display: "flex", flexDirection: "column", height: "100%" });
const Progress = styled(LinearProgress)({ width: "100%", maxWidth: 200, margin: "auto", borderRadius: 2 });

interface SwitchQuestion {
  current: string;
  other: string;
  answer: (isAgreed: boolean) => void;
}

/** The first screen of every window. A fast start shows nothing of it. */
export function StartPage() {
  const text = useText();
  const [migrationPercent, setMigrationPercent] = useState(0);
  const [question, setQuestion] = useState<SwitchQuestion>();
  useEffect(() => {
    const askToSwitch: AskToSwitch = (current, other) =>
      new Promise((resolve) => setQuestion({ current, other, answer: resolve }));
    void findStartRoute(setMigrationPercent, askToSwitch).then(pushRoute);
  }, []);
  const answer = (isAgreed: boolean) => {
    question?.answer(isAgreed);
    setQuestion(undefined);
  };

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
      {question && (
        <ConfirmDialog
          open
          focusCancel
          titleId="login.switch.title"
          content={text("login.switch.detail", { current: question.current, other: question.other })}
          confirmationId="login.loginText"
          onClose={() => answer(false)}
          onConfirmation={() => answer(true)}
        />
      )}
    </Page>
  );
}

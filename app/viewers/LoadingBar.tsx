import LinearProgress from "@mui/material/LinearProgress";
import { styled } from "@mui/material/styles";
import { useText } from "../texts/useText.ts";
import { DelayedRender } from "../uikit/feedback/DelayedRender.tsx";

const Bar = styled(LinearProgress)({ position: "absolute", top: 0, right: 0, left: 0, zIndex: 1, height: 2 });

/** Along the top of a note's page, when the wait is long enough to be noticed. */
export function LoadingBar() {
  const text = useText();
  return (
    <DelayedRender timeout={300}>
      <Bar aria-label={text("common.loading")} />
    </DelayedRender>
  );
}

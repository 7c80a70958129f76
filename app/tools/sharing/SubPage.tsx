import { keyframes, styled } from "@mui/material/styles";
import { ChevronLeft } from "lucide-react";
import type { ReactNode } from "react";
import { PanelIconButton, PanelTitle } from "../../editorext/toolbarKit/panelParts.tsx";

const slideIn = keyframes({ from: { opacity: 0, transform: "translateX(16px)" } });

const Frame = styled("div")({
  display: "flex",
  flexDirection: "column",
  "@media (prefers-reduced-motion: no-preference)": { animation: `${slideIn} .2s ease-out` },
});

interface SubPageProps {
  /** What follows the back button. */
  bar: ReactNode;
  onGoBack: () => void;
  children: ReactNode;
}

/** A page that takes the place of the share popover's first one. */
export function SubPage({ bar, onGoBack, children }: SubPageProps) {
  return (
    <Frame>
      <PanelTitle as="div">
        <PanelIconButton autoFocus edge="start" style={{ marginLeft: -6 }} labelId="button.back" onClick={onGoBack}>
          <ChevronLeft />
        </PanelIconButton>
        {bar}
      </PanelTitle>
      {children}
    </Frame>
  );
}

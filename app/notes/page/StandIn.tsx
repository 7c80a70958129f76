import { styled } from "@mui/material/styles";
import type { ReactNode } from "react";
import { MOBILE_HEADER_PX, MobileBar } from "../toolbar/MobileBar.tsx";

const Stage = styled("div")({ position: "relative", height: `calc(100% - ${MOBILE_HEADER_PX}px)` });

/** What shows in place of a note and its tools. On a phone it has the way back to the list. */
export function StandIn({ children }: { children: ReactNode }) {
  if (!window.orvApp.isMobile) return children;
  return (
    <>
      <MobileBar />
      <Stage>{children}</Stage>
    </>
  );
}

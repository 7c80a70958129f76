import { styled } from "@mui/material/styles";
import type { CSSProperties, ReactNode } from "react";
import { classNames } from "../../uikit/classNames.ts";
import { CustomScroller } from "../../uikit/list/CustomScroller.tsx";

/** What the views take that only show the context's note, as for an export. */
export interface PureViewProps {
  /** The note is on the screen; its pictures may still be loading. */
  onLoad: () => void;
  /** In place of `onLoad`: the note can't be shown. */
  onError: (error: unknown) => void;
  /** The view is as tall as the note, and whatever holds it scrolls. */
  standardScrollBar?: boolean;
  /** In place of the user's setting, for a view on a ground of its own. Read once. */
  themeMode?: "light" | "dark";
  className?: string;
  style?: CSSProperties;
}

const Root = styled("div")({ display: "flex", flexDirection: "column", minHeight: 0 });

export function PureView(props: PureViewProps & { children: ReactNode }) {
  const { standardScrollBar, themeMode, className, style, children } = props;
  return (
    // The mode that an editor is given is the page's, and with it that of the other notes.
    <Root className={classNames(className, themeMode && `${themeMode}-mode`)} style={style}>
      {standardScrollBar ? children : <CustomScroller>{children}</CustomScroller>}
    </Root>
  );
}

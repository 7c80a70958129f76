import { styled } from "@mui/material/styles";
import { type ComponentProps, useEffect, useEffectEvent, useState } from "react";
import { Loading } from "../controls/Loading.tsx";
import { ServerPageFrame } from "../controls/ServerPageFrame.tsx";
import { DialogCloseButton, DialogFrame } from "./DialogFrame.tsx";
import { describeFailure } from "../notices/describeFailure.ts";

const Frame = styled(DialogFrame)({ "& .MuiDialog-paper": { padding: "44px 0 0" } });

const Content = styled("div")({
  display: "grid",
  gridTemplate: "100% / 100%",
  placeItems: "center",
  height: 600,
  minHeight: 0,
  "& iframe": { width: "100%", height: "100%", border: 0 },
});

interface WebPageDialogProps extends Pick<ComponentProps<typeof ServerPageFrame>, "onMessage"> {
  open: boolean;
  onClose: () => void;
  /** Asked each time the dialog opens: the address usually holds a token that works once. */
  onGetUrl: () => Promise<string>;
  title: string;
  frameKey?: string;
  iframeClassName?: string;
}

function WebPage({ onGetUrl, title, frameKey = "", iframeClassName, onMessage }: WebPageDialogProps) {
  const [page, setPage] = useState<{ url: string } | { failure: string }>();
  const getUrl = useEffectEvent(onGetUrl);
  useEffect(() => {
    getUrl().then(
      (url) => setPage({ url }),
      (err: unknown) => setPage({ failure: describeFailure(err) }),
    );
  }, []);

  if (!page) return <Loading size={32} />;
  if ("failure" in page) return <div role="alert">{page.failure}</div>;
  return (
    <ServerPageFrame
      src={page.url}
      title={title}
      frameKey={frameKey}
      scrolling="auto"
      className={iframeClassName}
      onMessage={onMessage}
    />
  );
}

/** Shows a page of the account server. */
export function WebPageDialog(props: WebPageDialogProps) {
  return (
    <Frame width={800} open={props.open} onClose={props.onClose} slotProps={{ paper: { "aria-label": props.title } }}>
      <DialogCloseButton onClick={props.onClose} />
      <Content>{props.open && <WebPage {...props} />}</Content>
    </Frame>
  );
}

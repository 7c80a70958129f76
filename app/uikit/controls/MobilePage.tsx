import Drawer from "@mui/material/Drawer";
import IconButton from "@mui/material/IconButton";
import { styled } from "@mui/material/styles";
import { ChevronLeft } from "lucide-react";
import type { ReactNode } from "react";
import type { MessageId } from "../../texts/AppMessages.ts";
import { useText } from "../../texts/useText.ts";

const Page = styled(Drawer)({ "& .MuiDrawer-paper": { width: "100%" } });

const Header = styled("header")(({ theme }) => ({
  display: "grid",
  flex: "none",
  gridTemplateColumns: "1fr auto 1fr",
  alignItems: "center",
  justifyItems: "start",
  height: 45,
  padding: "0 8px",
  color: theme.color.mobileHeader,
  backgroundColor: theme.backgroundColor.mobileHeader,
  "& h1": { margin: 0, fontSize: 16, fontWeight: 500 },
  "& > :last-child": { justifySelf: "end" },
}));

const Content = styled("div")({ flex: 1, overflow: "auto" });

interface MobilePageProps {
  open: boolean;
  onClose: () => void;
  titleId: MessageId;
  rightContent?: ReactNode;
  children?: ReactNode;
}

/** A page of the phone layout that slides in over the whole screen. */
export function MobilePage({ open, onClose, titleId, rightContent, children }: MobilePageProps) {
  const text = useText();
  return (
    <Page anchor="right" open={open} onClose={onClose}>
      <Header>
        <IconButton aria-label={text("button.back")} color="inherit" onClick={onClose}>
          <ChevronLeft />
        </IconButton>
        <h1>{text(titleId)}</h1>
        <div>{rightContent}</div>
      </Header>
      <Content>{children}</Content>
    </Page>
  );
}

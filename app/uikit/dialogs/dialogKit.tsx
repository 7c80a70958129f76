import { styled } from "@mui/material/styles";
import type { ReactNode } from "react";
import type { MessageId } from "../../texts/AppMessages.ts";
import { Message } from "../../texts/Message.tsx";
import { NormalButton, type NormalButtonProps } from "../controls/NormalButton.tsx";

interface DialogTextProps {
  id?: MessageId;
  content?: ReactNode;
  children?: ReactNode;
  className?: string;
  /** The element's id, for the dialog's `aria-labelledby` or `aria-describedby`. */
  elementId?: string;
}

function DialogText({ id, content, children, className, elementId }: DialogTextProps) {
  return (
    <div id={elementId} className={className}>
      {children ?? content ?? (id && <Message id={id} />)}
    </div>
  );
}

const Heading = styled("h2")(({ theme }) => ({
  margin: 0,
  color: theme.color.baseText,
  fontSize: 16,
  fontWeight: 500,
  lineHeight: "24px",
}));

interface DialogTitleProps extends Omit<DialogTextProps, "content"> {
  title?: ReactNode;
}

/** Like every text of the kit it shows its children, else its literal, else its message. */
export function DialogTitle({ id, title, children, className, elementId }: DialogTitleProps) {
  return (
    <Heading id={elementId} className={className}>
      {children ?? title ?? (id && <Message id={id} />)}
    </Heading>
  );
}

export const DialogSubTitle = styled(DialogText)(({ theme }) => ({
  color: theme.color.baseText,
  fontSize: 14,
  fontWeight: 400,
  lineHeight: "40px",
}));

export const DialogDetail = styled(DialogText)(({ theme }) => ({
  color: theme.color.dialogContentText,
  fontSize: 14,
  lineHeight: "20px",
  overflowWrap: "anywhere",
  whiteSpace: "pre-line",
  textWrapStyle: "pretty",
}));

export interface DialogButtonProps extends Omit<NormalButtonProps, "id"> {
  id?: MessageId;
  text?: ReactNode;
}

/** The class styles the button itself, so that `styled(DialogButton)` can recolour it. */
function LabelledButton({ id, text, children, className, ...button }: DialogButtonProps) {
  return (
    <NormalButton {...button} buttonClassName={className}>
      {children ?? text ?? (id && <Message id={id} />)}
    </NormalButton>
  );
}

/** The colours of a button that looks the same under the pointer. */
export function buttonColors(color: string, backgroundColor: string) {
  return { color, backgroundColor, "&:hover:enabled": { color, backgroundColor } };
}

export const DialogButton = styled(LabelledButton)(({ theme }) => ({
  minWidth: 88,
  height: 32,
  padding: "0 12px",
  borderRadius: 4,
  fontWeight: 500,
  ...buttonColors(theme.color.normalButtonHover, theme.backgroundColor.normalButtonHover),
}));

export const DialogCancelButton = styled(DialogButton)(({ theme }) =>
  buttonColors(theme.color.baseText, theme.backgroundColor.dialogSubButton),
);

/** The row of buttons at the foot of a dialog. */
export const DialogFooter = styled("div")({ display: "flex", justifyContent: "flex-end", gap: 12, marginTop: 24 });

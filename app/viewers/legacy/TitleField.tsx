import { styled } from "@mui/material/styles";
import TextareaAutosize from "@mui/material/TextareaAutosize";
import type { ComponentProps } from "react";
import { useText } from "../../texts/useText.ts";

const Field = styled("textarea")(({ theme }) => ({
  display: "block",
  flex: "none",
  boxSizing: "border-box",
  width: "100%",
  padding: "0 16px",
  border: 0,
  outline: "none",
  overflow: "hidden",
  resize: "none",
  fieldSizing: "content",
  font: "inherit",
  fontSize: 28,
  fontWeight: 600,
  lineHeight: 1.5,
  color: theme.color.editorBaseText,
  backgroundColor: "transparent",
  "&::placeholder": { color: theme.color.placeholder },
}));

/** The title above a legacy note's page: one line, which wraps. */
export function TitleField(props: ComponentProps<"textarea">) {
  const text = useText();
  const placeholder = text(props.readOnly ? "editor.noTitle" : "editor.titlePlaceholder");
  return (
    <Field
      // Not every Safari sizes a field by its content.
      as={CSS.supports("field-sizing", "content") ? "textarea" : TextareaAutosize}
      className="note-title"
      dir="auto"
      rows={1}
      spellCheck={false}
      aria-label={text("editor.titlePlaceholder")}
      placeholder={placeholder}
      {...props}
    />
  );
}

import { styled } from "@mui/material/styles";
import { observer } from "mobx-react-lite";
import { type ReactNode } from "react";
import { useAppStore } from "../../store/useAppStore.ts";
import { DesktopTitleHeader } from "../../viewkit/window/DesktopTitleHeader.tsx";
import { lazyComponent } from "../../uikit/lazyComponent.ts";

const TemplateNoteEditor = lazyComponent(
  async () => (await import("../../notes/template/TemplateNoteEditor.tsx")).TemplateNoteEditor,
);

const Covered = styled("div")({ display: "contents" });

const Cover = styled("div")(({ theme }) => ({
  position: "absolute",
  inset: 0,
  zIndex: 300,
  display: "flex",
  flexDirection: "column",
  backgroundColor: theme.backgroundColor.rightPane,
}));

/** While a template is edited its editor lies over the children, which keep their state but take no input. */
export const TemplateEditingCover = observer(function TemplateEditingCover({ children }: { children: ReactNode }) {
  const editing = useAppStore().templates.editingTemplateNote;
  return (
    <>
      <Covered inert={editing !== null}>{children}</Covered>
      {editing && (
        <Cover>
          <DesktopTitleHeader />
          <TemplateNoteEditor key={editing.note.docGuid} note={editing.note} fromDocGuid={editing.fromDocGuid} />
        </Cover>
      )}
    </>
  );
});

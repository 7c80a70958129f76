import { styled } from "@mui/material/styles";
import { observer } from "mobx-react-lite";
import { lazy, type ReactNode, Suspense } from "react";
import { useAppStore } from "../../store/useAppStore.ts";
import { DesktopTitleHeader } from "../../viewkit/window/DesktopTitleHeader.tsx";

const TemplateNoteEditor = lazy(async () => ({
  default: (await import("../../notes/template/TemplateNoteEditor.tsx")).TemplateNoteEditor,
}));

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
          <Suspense>
            <TemplateNoteEditor key={editing.note.docGuid} note={editing.note} fromDocGuid={editing.fromDocGuid} />
          </Suspense>
        </Cover>
      )}
    </>
  );
});

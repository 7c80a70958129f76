import LinearProgress from "@mui/material/LinearProgress";
import { styled } from "@mui/material/styles";
import { observer } from "mobx-react-lite";
import { useEffect, useState } from "react";
import type { TemplateEntity } from "../../../sdk/index.ts";
import { useText } from "../../texts/useText.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { DialogCloseButton, DialogFrame } from "../../uikit/dialogs/DialogFrame.tsx";
import { SettingTitle } from "../../uikit/dialogs/settingKit.tsx";
import { SearchChipBar } from "../../uikit/inputs/SearchChipBar.tsx";
import { useConfirmedRequest, useRequest } from "../../uikit/notices/useRequest.ts";
import { addEmptyTemplate, createNoteFromTemplate, DELETE_QUESTION, editTemplate } from "./templateActions.ts";
import { TemplateGallery } from "./TemplateGallery.ts";
import { TemplateList, TemplatePlaceholder } from "./TemplateList.tsx";
import { TemplatePreview } from "./TemplatePreview.tsx";

const Frame = styled(DialogFrame)(({ theme }) => ({
  "& .MuiDialog-paper": { flexDirection: "row", height: 740, maxHeight: "calc(100% - 32px)", padding: 0 },
  "& .template-column": { display: "flex", flex: 1, flexDirection: "column", minWidth: 0 },
  "& .template-gallery": {
    boxSizing: "border-box",
    padding: "0 4px 0 24px",
    "& > :not(:last-child)": { flex: "none" },
    ...(!theme.isMobile && {
      flex: "0 0 60%",
      maxWidth: 704,
      borderRight: `1px solid ${theme.borderColor.settingDivider}`,
    }),
  },
}));

export interface TemplatesDialogProps {
  /** @param done A template was used or opened for editing, so a dialog under this one should close too. */
  onClose: (done: boolean) => void;
  /** Without it, using a template makes a new note. */
  onUseTemplate?: (template: TemplateEntity) => void;
  /** The note from which it was opened. */
  fromDocGuid?: string;
}

/** The gallery of templates beside a preview of the selected one. Mount it to open it. */
export const TemplatesDialog = observer(function TemplatesDialog(props: TemplatesDialogProps) {
  const { onClose, onUseTemplate, fromDocGuid } = props;
  const store = useAppStore();
  const text = useText();
  const creation = useRequest();
  const askFirst = useConfirmedRequest();
  const [gallery] = useState(() => new TemplateGallery(store));
  const [isPreviewing, setPreviewing] = useState(false);
  useEffect(() => void gallery.open(), [gallery]);

  const apply = (template: TemplateEntity) => {
    onClose(true);
    if (onUseTemplate) onUseTemplate(template);
    else createNoteFromTemplate(store, template);
  };
  const edit = (template: TemplateEntity) => {
    editTemplate(store, template, fromDocGuid);
    onClose(true);
  };
  const select = (template: TemplateEntity) => {
    gallery.select(template);
    setPreviewing(true);
  };

  const { isMobile } = window.orvApp;
  const selected = gallery.selectedTemplate;
  return (
    <Frame
      open
      width={1216}
      slotProps={{ paper: { "aria-label": text("templates.all") } }}
      onClose={() => onClose(false)}
    >
      {!(isMobile && isPreviewing) && (
        <div className="template-column template-gallery">
          <SettingTitle component="h2" id="templates.all" />
          <SearchChipBar
            data={gallery.categories}
            selectedChipKey={gallery.categoryKey}
            searchPlaceHolder={text("templates.search.placeholder")}
            onClickChip={({ key }) => gallery.showCategory(key)}
            onSearch={gallery.search}
            onExitSearch={gallery.exitSearch}
          />
          {gallery.loading ? (
            <LinearProgress aria-label={text("templates.all")} />
          ) : (
            <TemplateList
              gallery={gallery}
              onSelectTemplate={select}
              onUseTemplate={apply}
              onCreateTemplate={() => creation.run(() => addEmptyTemplate(store).then(edit), "error.saveAsTemplate")}
            />
          )}
        </div>
      )}
      {(!isMobile || isPreviewing) && (
        <section className="template-column" aria-label={text("placeholder.templateContent")}>
          {selected ? (
            <TemplatePreview
              template={selected}
              isStar={gallery.isStarred(selected)}
              onUseTemplate={apply}
              onMarkTemplate={gallery.mark}
              onEditTemplate={edit}
              onDeleteTemplate={(template) =>
                askFirst(DELETE_QUESTION, () => gallery.delete(template), "error.template.delete")
              }
              onBack={() => setPreviewing(false)}
            />
          ) : (
            <TemplatePlaceholder>{text("placeholder.templateContent")}</TemplatePlaceholder>
          )}
        </section>
      )}
      <DialogCloseButton onClick={() => onClose(false)} />
    </Frame>
  );
});

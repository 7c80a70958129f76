import { styled } from "@mui/material/styles";
import { observer } from "mobx-react-lite";
import { CUSTOMIZED_TEMPLATE_KEY, STARRED_TEMPLATE_KEY, type TemplateEntity } from "../../../sdk/index.ts";
import { useText } from "../../texts/useText.ts";
import { defaultTemplatePicture } from "../../store/slices/TemplatesSlice.ts";
import { CustomScroller } from "../../uikit/list/CustomScroller.tsx";
import { NewTemplateCard, TemplateCard } from "./TemplateCard.tsx";
import type { TemplateGallery } from "./TemplateGallery.ts";
import { isCustomTemplate } from "./templateRules.ts";

const Grid = styled("ul")({ display: "flex", flexWrap: "wrap", gap: "20px 8px", margin: 0, padding: "8px 0 24px" });

export const TemplatePlaceholder = styled("p")(({ theme }) => ({
  margin: "auto",
  color: theme.color.infoText,
  textAlign: "center",
  whiteSpace: "pre-line",
}));

interface TemplateListProps {
  gallery: TemplateGallery;
  onSelectTemplate: (template: TemplateEntity) => void;
  onUseTemplate: (template: TemplateEntity) => void;
  onCreateTemplate: () => void;
}

/** The cards of the gallery's selected category. */
export const TemplateList = observer(function TemplateList({
  gallery,
  onCreateTemplate,
  ...actions
}: TemplateListProps) {
  const text = useText();
  const { templates, keyword, categoryKey, selectedTemplate } = gallery;
  const isCustomCategory = categoryKey === CUSTOMIZED_TEMPLATE_KEY;
  const showCreate = isCustomCategory && !keyword && !window.orvApp.isMobile;

  if (!showCreate && templates.length === 0) {
    const hint = keyword ? text("template.noMatch") : isCustomCategory && text("placeholder.templateList.none");
    return <TemplatePlaceholder>{hint}</TemplatePlaceholder>;
  }
  return (
    <CustomScroller>
      <Grid>
        {showCreate && <NewTemplateCard onClickCreate={onCreateTemplate} />}
        {templates.map((template) => (
          <TemplateCard
            key={template.templateGuid}
            {...actions}
            template={template}
            defaultAbstractUrl={defaultTemplatePicture()}
            keyword={keyword}
            isSelected={template.templateGuid === selectedTemplate?.templateGuid}
            isStar={gallery.isStarred(template)}
            showCustomizedMark={categoryKey === STARRED_TEMPLATE_KEY && isCustomTemplate(template)}
            onMarkTemplate={gallery.mark}
          />
        ))}
      </Grid>
    </CustomScroller>
  );
});

import { styled } from "@mui/material/styles";
import { escapeRegExp } from "es-toolkit";
import { Plus, Star } from "lucide-react";
import { useEffect, useState } from "react";
import type { TemplateEntity } from "../../../sdk/index.ts";
import { useText } from "../../texts/useText.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { TextButton } from "../../uikit/controls/TextButton.tsx";
import { SettingButton } from "../../uikit/dialogs/settingKit.tsx";
import { STAR_COLOR, StarButton } from "./StarButton.tsx";

const Card = styled("li")(({ theme }) => ({
  position: "relative",
  width: 160,
  listStyle: "none",
  "& .cover": {
    display: "grid",
    placeItems: "center",
    boxSizing: "border-box",
    width: 160,
    height: 196,
    border: "2px solid transparent",
    borderRadius: 8,
    color: theme.color.infoText,
    backgroundColor: theme.backgroundColor.chipItem,
    "&[aria-pressed=true]": { borderColor: "#448aff" },
    "&:focus-visible": { outlineOffset: -4 },
  },
  "& img": {
    width: 136,
    height: 172,
    borderRadius: 3,
    objectFit: "cover",
    filter: theme.palette.mode === "dark" ? "brightness(0.8)" : undefined,
  },
  "& .star-mark": { position: "absolute", top: 16, right: 16, pointerEvents: "none" },
  "& .star": { position: "absolute", top: 8, right: 8 },
  "& .star, & .star:hover": { backgroundColor: theme.backgroundColor.popper },
  "& .use": { position: "absolute", top: 144, left: 24, right: 24 },
  // Safari doesn't notice the pointer in a :not() with :has().
  "& :is(.star, .use)": { opacity: 0 },
  "&:is(:hover, :has(:focus-visible)) :is(.star, .use)": { opacity: 1 },
  "& .title": { margin: "8px 0 0", overflow: "hidden", fontSize: 14, textOverflow: "ellipsis", whiteSpace: "nowrap" },
  "& mark": { color: theme.color.danger, background: "none" },
  "& .badge": {
    marginRight: 4,
    padding: "1px 4px",
    borderRadius: 3,
    color: "#fff",
    background: "#448aff",
    fontSize: 11,
  },
}));

/** Empty until it is there, and for a template that has none. */
function useAbstractImage({ kbGuid, templateGuid, docGuid, abstractImage }: TemplateEntity): string {
  const store = useAppStore();
  const [url, setUrl] = useState("");
  useEffect(() => {
    let isCurrent = true;
    const loading = store.requireUser().templateApi.getAbstractImageUrl(kbGuid, templateGuid, docGuid, abstractImage);
    logFailure(
      loading.then((address) => isCurrent && setUrl(address)),
      "Failed to get a template's picture",
    );
    return () => {
      isCurrent = false;
      // A failure has been logged above.
      loading.then((address) => URL.revokeObjectURL(address)).catch(() => {});
    };
  }, [store, kbGuid, templateGuid, docGuid, abstractImage]);
  return url;
}

function emphasize(title: string, keyword: string) {
  if (!keyword) return title;
  const pieces = title.split(new RegExp(`(${escapeRegExp(keyword)})`, "i"));
  return pieces.map((piece, index) => (index % 2 ? <mark key={index}>{piece}</mark> : piece));
}

interface TemplateCardProps {
  template: TemplateEntity;
  defaultAbstractUrl: string;
  keyword: string;
  isSelected: boolean;
  isStar: boolean;
  showCustomizedMark: boolean;
  onSelectTemplate: (template: TemplateEntity) => void;
  onMarkTemplate: (template: TemplateEntity, star: boolean) => void;
  onUseTemplate: (template: TemplateEntity) => void;
}

export function TemplateCard({ template, isStar, ...props }: TemplateCardProps) {
  const text = useText();
  const { isMobile } = window.orvApp;
  const url = useAbstractImage(template);
  const [failedUrl, setFailedUrl] = useState("");
  return (
    <Card>
      <TextButton
        className="cover"
        aria-label={template.title}
        aria-pressed={props.isSelected && !isMobile}
        onClick={() => props.onSelectTemplate(template)}
      >
        <img
          alt=""
          draggable={false}
          src={url && url !== failedUrl ? url : props.defaultAbstractUrl}
          onError={() => setFailedUrl(url)}
        />
      </TextButton>
      {isStar && <Star className="star-mark" size={16} color={STAR_COLOR} fill={STAR_COLOR} />}
      {!isMobile && (
        <>
          <StarButton
            className="star"
            placement="top"
            isStar={isStar}
            onChange={(star) => props.onMarkTemplate(template, star)}
          />
          <div className="use">
            <SettingButton fullWidth id="template.use" onClick={() => props.onUseTemplate(template)} />
          </div>
        </>
      )}
      <p className="title" title={template.title}>
        {props.showCustomizedMark && <span className="badge">{text("mark.customized.template")}</span>}
        {emphasize(template.title, props.keyword)}
      </p>
    </Card>
  );
}

export function NewTemplateCard({ onClickCreate }: { onClickCreate: () => void }) {
  const text = useText();
  return (
    <Card>
      <TextButton className="cover" aria-label={text("template.create")} onClick={onClickCreate}>
        <Plus size={32} />
      </TextButton>
      <p className="title">{text("template.create")}</p>
    </Card>
  );
}

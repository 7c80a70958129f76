import { styled } from "@mui/material/styles";
import { observer } from "mobx-react-lite";
import { useMemo } from "react";
import { Logger } from "../../../base/index.ts";
import type { EditorOptions } from "../../../brindle/index.ts";
import type { TemplateEntity } from "../../../sdk/index.ts";
import { CdnUrlConfig } from "../../editorext/CdnUrlConfig.ts";
import { DesktopEditor } from "../editor/DesktopEditor.tsx";
import { getServerUrl } from "../editor/getServerUrl.ts";
import { useEditorAuthor } from "../editor/useEditorAuthor.ts";
import { getNoteKbServices } from "../../viewkit/noteKb.ts";
import type { AppStore } from "../../store/AppStore.ts";
import { formatText } from "../../texts/intl.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { classNames } from "../../uikit/classNames.ts";
import { SettingButton } from "../../uikit/dialogs/settingKit.tsx";
import { CustomScroller } from "../../uikit/list/CustomScroller.tsx";
import { BackButton } from "./BackButton.tsx";
import { StarButton } from "./StarButton.tsx";
import { TemplateMenu } from "./TemplateMenu.tsx";
import { isCustomTemplate } from "./templateRules.ts";

const Bar = styled("div")({ display: "flex", flex: "none", alignItems: "center", gap: 8, padding: "16px 24px" });

const Scroller = styled(CustomScroller)({
  "& .desktop-editor > .editor-main": { margin: 0, backgroundColor: "transparent" },
  "& .desktop-editor > .editor-main > * > .root-container": { padding: "0 24px 48px" },
});

function createPreviewOptions(store: AppStore, kbGuid: string, docGuid: string): EditorOptions {
  // A common template belongs to none of the user's knowledge bases, and is served with the personal one.
  const home = store.kbs?.getKb(kbGuid) ?? store.requireUser().account;
  const { kb, docApi } = getNoteKbServices(store, home);
  return {
    titleInEditor: true,
    lineNumber: false,
    readonlyTitlePlaceholder: formatText("editor.template.readonlyTitlePlaceholder"),
    serverUrl: getServerUrl(kb),
    readonly: true,
    disableAutoCreateDoc: true,
    disableMarker: true,
    disableVideo: true,
    hideBlockIcon: true,
    hideComments: true,
    acceptAllOfficeFiles: true,
    tableExtendBoundary: { enable: false },
    cdn: CdnUrlConfig,
    get themeMode() {
      return store.display.theme;
    },
    callbacks: {
      onReauth: async () => (await docApi.getEditorToken(docGuid, kbGuid)).editorToken,
      onError: (_editor, err) => Logger.error("template load error", { err }),
    },
  };
}

interface TemplatePreviewProps {
  template: TemplateEntity;
  isStar: boolean;
  onUseTemplate: (template: TemplateEntity) => void;
  onMarkTemplate: (template: TemplateEntity, star: boolean) => void;
  onEditTemplate: (template: TemplateEntity) => void;
  onDeleteTemplate: (template: TemplateEntity) => void;
  /** On a phone the preview takes the place of the list. */
  onBack: () => void;
}

/** A template's document, to be read only, under what can be done with it. */
export const TemplatePreview = observer(function TemplatePreview({ template, isStar, ...on }: TemplatePreviewProps) {
  const store = useAppStore();
  const author = useEditorAuthor();
  const { isMobile } = window.orvApp;
  const { kbGuid } = template;
  const docGuid = template.docGuid || template.templateGuid;
  const options = useMemo(() => createPreviewOptions(store, kbGuid, docGuid), [store, kbGuid, docGuid]);

  const useButton = <SettingButton id="template.use" onClick={() => on.onUseTemplate(template)} />;
  return (
    <>
      <Bar>
        {isMobile ? <BackButton onClick={on.onBack} /> : useButton}
        <StarButton placement="right" isStar={isStar} onChange={(star) => on.onMarkTemplate(template, star)} />
        {!isMobile && isCustomTemplate(template) && (
          <TemplateMenu onEdit={() => on.onEditTemplate(template)} onDelete={() => on.onDeleteTemplate(template)} />
        )}
      </Bar>
      <Scroller key={docGuid}>
        <DesktopEditor
          {...author}
          appId={kbGuid}
          docId={docGuid}
          accessToken=""
          permission="r"
          options={options}
          containerClassName={classNames(store.display.hideShiftEnterSymbol && "hide-shift-enter-icon")}
        />
      </Scroller>
      {isMobile && <Bar>{useButton}</Bar>}
    </>
  );
});

import { styled } from "@mui/material/styles";
import { observer } from "mobx-react-lite";
import { type ReactNode, useEffect, useMemo } from "react";
import type { Editor } from "../../../brindle/index.ts";
import { text2doc } from "../../../commons/index.ts";
import type { DocEntity, KbEntity } from "../../../sdk/index.ts";
import type { AppStore } from "../../store/AppStore.ts";
import { useText } from "../../texts/useText.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import { createNote } from "../../store/notes/createNote.ts";
import { extractNoteTitle } from "../../store/notes/noteKinds.ts";
import { getMindMapDataOfNote } from "../../store/references/getMindMapDataOfNote.ts";
import { OfflineDocs } from "../../store/notes/OfflineDocs.ts";
import { getKbReferences } from "../../store/references/KbReferences.ts";
import type { KeywordTab } from "../../store/tabs/tabList.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { NormalButton } from "../../uikit/controls/NormalButton.tsx";
import { CustomScroller } from "../../uikit/list/CustomScroller.tsx";
import { toastOnError } from "../../uikit/notices/toast.ts";
import { BacklinkList } from "./BacklinkList.tsx";
import { LinksMindMap } from "./LinksMindMap.tsx";
import { openWikiLink } from "./openWikiLink.ts";
import type { WikiLink } from "./wikiLinks.ts";

const MAP_HEIGHT = 400;

const Column = styled("section")(({ theme }) => ({
  boxSizing: "border-box",
  maxWidth: "min(var(--editor-width, 1024px), 100%)",
  margin: "0 auto",
  padding: "0 48px 64px",
  color: theme.color.baseText,
  "& header": { display: "flex", alignItems: "center", gap: 16, padding: "40px 0 24px" },
  "& h1": { flex: 1, margin: 0, fontSize: 26, overflowWrap: "anywhere" },
  "& h2": { margin: 0, paddingTop: 16, borderTop: `1px solid ${theme.palette.divider}`, fontSize: 16 },
}));

interface LinksPanelProps {
  kb: KbEntity;
  docGuid: string;
  name: string;
  isKeyword: boolean;
  /** The editor that shows the note. */
  getEditor?: () => Editor | undefined;
  children?: ReactNode;
}

const LinksPanel = observer(function LinksPanel(props: LinksPanelProps) {
  const { kb, docGuid, name, isKeyword } = props;
  const store = useAppStore();
  const text = useText();
  const services = useMemo(() => store.requireUser().getKbService(kb), [store, kb]);
  const references = getKbReferences(kb.kbGuid);
  useEffect(
    () => void references.catchUpTitles(new OfflineDocs(store.requireUser()), services),
    [references, store, services],
  );

  const { index } = references;
  const open = (link: WikiLink) => logFailure(openWikiLink(store, services, link, props.getEditor?.()), "openWikiLink");
  return (
    <Column aria-label={text("noteLinks.title", { name })}>
      {props.children}
      <h2>{text("noteLinks.title", { name })}</h2>
      <LinksMindMap
        data={getMindMapDataOfNote(index, docGuid, name)}
        height={MAP_HEIGHT}
        onNodeClicked={({ id, label }) => open({ name: label, linkId: id.replace(/:(left|right)$/, ""), blockId: "" })}
      />
      <BacklinkList
        entries={index.findRefedByWithDetail(docGuid)}
        name={name}
        isKeyword={isKeyword}
        onOpen={({ id, title, blockId }) => open({ name: title, linkId: id, blockId: blockId.slice(id.length + 1) })}
      />
    </Column>
  );
});

const scrollTo = (element: HTMLElement | null) => element?.parentElement?.scrollTo({ top: element.offsetTop });

interface NoteLinksPanelProps extends Pick<LinksPanelProps, "getEditor"> {
  note: DocEntity;
}

/** The links of a note, below its text. */
export const NoteLinksPanel = observer(function NoteLinksPanel({ note, getEditor }: NoteLinksPanelProps) {
  const kb = useAppStore().kbs?.getKb(note.kbGuid);
  if (!kb) return null;
  return (
    <div ref={scrollTo} className="note-links">
      <LinksPanel
        getEditor={getEditor}
        kb={kb}
        docGuid={note.docGuid}
        name={extractNoteTitle(note)}
        isKeyword={false}
      />
    </div>
  );
});

/** The note takes the keyword's id as its guid, so that the links to the keyword lead to it. */
async function createNoteFromKeyword(store: AppStore, keyword: KeywordTab): Promise<void> {
  const { kb, name, linkId } = keyword;
  // The tab may have outlived a switch, and links don't reach into another knowledge base.
  if (store.kb?.kb.kbGuid !== kb.kbGuid) await store.setCurrentKb(store.requireUser().getKbService(kb));
  await createNote(store, "collaboration", name, linkId ? { docGuid: linkId } : {}, text2doc("", name));
  if (store.display.openNoteInNewTabAlways) await store.tabs.closeTab({ keyword });
}

/** The tab of a name that links use and no note has. */
export function KeywordLinksPanel({ keyword }: { keyword: KeywordTab }) {
  const store = useAppStore();
  const text = useText();
  const { kb, name, linkId } = keyword;
  return (
    <CustomScroller style={{ height: "100%" }}>
      <LinksPanel kb={kb} docGuid={linkId} name={name} isKeyword>
        <header>
          <h1>{name}</h1>
          <NormalButton disabled={!kb.canCreate} onClick={() => toastOnError(createNoteFromKeyword(store, keyword))}>
            {text("keyword.createNote")}
          </NormalButton>
        </header>
      </LinksPanel>
    </CustomScroller>
  );
}

import { styled } from "@mui/material/styles";
import { FileText, Pin } from "lucide-react";
import { observer } from "mobx-react-lite";
import { useEffect, useRef } from "react";
import { flushSync } from "react-dom";
import { isFocusLost } from "../../viewkit/isFocusLost.ts";
import { useText } from "../../texts/useText.ts";
import { focusToNote } from "../../store/tabs/noteCommands.ts";
import { type OpenedTab, OtherTabType, type TabList, tabKey, tabName } from "../../store/tabs/tabList.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { Loading } from "../../uikit/controls/Loading.tsx";
import { toastOnError } from "../../uikit/notices/toast.ts";
import { TabButton } from "./TabButton.tsx";
import { TabPanes } from "./TabPanes.tsx";
import { TabStrip } from "./TabStrip.tsx";
import { useWindowTitle } from "./useWindowTitle.ts";

const NoNotes = styled("img")({ width: "min(200px, 60%)", margin: "auto", userSelect: "none" });

const NoteTab = observer(function NoteTab({ tab, active }: { tab: OpenedTab; active: boolean }) {
  const { tabs, noteViews } = useAppStore();
  const text = useText();
  const { note, isPinned = false } = tab;
  const name = tabName(tab) || text("editor.readonlyTitlePlaceholder");
  const Icon = isPinned ? Pin : FileText;

  const activate = () => {
    flushSync(() => tabs.setActiveTab(tab));
    // Somebody who was writing or reading there goes on, also by keys.
    if (note && noteViews.getNoteViewState(note.docGuid)?.operationMode) void focusToNote(note.docGuid);
  };

  return (
    <TabButton
      active={active}
      pinned={isPinned}
      onChange={activate}
      onClose={() => toastOnError(tabs.closeTab(tab))}
      onPin={() => toastOnError(tabs.pinTab(tab))}
      onCloseOther={() => tabs.closeOtherTabs(tab, OtherTabType.All)}
      onCloseLeft={() => tabs.closeOtherTabs(tab, OtherTabType.Left)}
      onCloseRight={() => tabs.closeOtherTabs(tab, OtherTabType.Right)}
    >
      {note && noteViews.isNoteViewBusy(note.docGuid) ? <Loading size={14} /> : <Icon size={14} />}
      <span dir="auto" className="tab-name" title={name}>
        {name}
      </span>
    </TabButton>
  );
});

/** The open tabs: their strip above their panes. */
export const NoteArea = observer(function NoteArea() {
  const store = useAppStore();
  const { openedTabs } = store.tabs;
  const activeTab = store.tabs.activeTab ?? openedTabs[0];
  useWindowTitle(activeTab && tabName(activeTab));

  const isEmpty = !activeTab;
  useEffect(() => {
    // Nobody is left alone with an empty window.
    if (isEmpty && store.paneCount === 1) store.setPaneCount(3);
  }, [store, isEmpty]);

  const activeGuid = activeTab?.note?.docGuid;
  const activeKey = activeTab ? tabKey(activeTab) : null;
  const shownBefore = useRef<{ activeKey: string | null; openedTabs: TabList }>({ activeKey: null, openedTabs: [] });
  useEffect(() => {
    const { activeKey: keyBefore, openedTabs: tabsBefore } = shownBefore.current;
    shownBefore.current = { activeKey, openedTabs };
    if (activeKey === keyBefore && openedTabs.length === tabsBefore.length) return;
    // When another tab is closed, this note comes up by itself. Whoever was writing elsewhere must not go on in it.
    const cameUp = openedTabs.length < tabsBefore.length && openedTabs.some((tab) => tabKey(tab) === keyBefore);
    if (activeGuid && isFocusLost() && !(cameUp && activeKey !== keyBefore)) void focusToNote(activeGuid);
  }, [activeGuid, activeKey, openedTabs]);

  if (!activeTab) {
    const picture = `${window.orvApp.getResourcesPath()}/images/svg/no-opened-notes.svg`;
    return <NoNotes src={picture} alt="" draggable={false} />;
  }
  return (
    <>
      {(openedTabs.length > 1 || store.display.showTabAlways) && (
        <TabStrip>
          {openedTabs.map((tab) => (
            <NoteTab key={tabKey(tab)} tab={tab} active={tab === activeTab} />
          ))}
        </TabStrip>
      )}
      <TabPanes tabs={openedTabs} activeKey={tabKey(activeTab)} />
    </>
  );
});

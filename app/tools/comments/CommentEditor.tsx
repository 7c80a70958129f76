import { styled } from "@mui/material/styles";
import { matchSorter } from "match-sorter";
import { type Ref, useCallback, useImperativeHandle, useLayoutEffect, useMemo, useRef } from "react";
import type { Editor, EditorCallbacks, EditorOptions } from "../../../brindle/index.ts";
import type { DocData } from "../../../commons/index.ts";
import { DesktopEditor } from "../../viewers/editor/DesktopEditor.tsx";
import { useCurrentNote } from "../../viewkit/NoteContext.ts";
import { formatText } from "../../texts/intl.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { useCommentMembers } from "./useCommentMembers.ts";

const MAX_COMMENT_LENGTH = 800;

const Frame = styled("div")(({ theme }) => ({
  "& .editor-main": { margin: 0, backgroundColor: "transparent", fontSize: 14 },
  "& .root-container": { padding: 0 },
  "& .editor-block": { margin: 0 },
  "&.writing": {
    border: `1px solid ${theme.palette.divider}`,
    borderRadius: 6,
    backgroundColor: theme.palette.mode === "dark" ? "#000" : undefined,
  },
  "&.writing:focus-within": { borderColor: theme.palette.primary.main },
  "&.writing .root-container": { minHeight: 32, padding: "4px 8px" },
}));

export interface CommentEditorHandle {
  insertMention(): void;
  /** Also the word that is still being composed. Safari doesn't end that when a button is pressed. */
  read(): string;
  clear(): void;
}

interface CommentEditorProps {
  /** A comment to show. Without it the editor is empty, editable, and takes the caret. */
  markdown?: string;
  /** What an editable one begins with. Keep it stable: another makes a new editor. */
  draft?: DocData;
  onChange?: (markdown: string, doc: DocData) => void;
  onBlur?: () => void;
  ref?: Ref<CommentEditorHandle>;
}

export function CommentEditor({ markdown, draft, onChange, onBlur, ref }: CommentEditorProps) {
  const store = useAppStore();
  const { account, userApi } = store.requireUser();
  const members = useCommentMembers();
  const { kbGuid } = useCurrentNote();
  const editor = useRef<Editor>(undefined);
  // Members arrive late. Another editor for them would lose what has been typed.
  const latest = useRef({ members, onChange, onBlur });
  useLayoutEffect(() => void (latest.current = { members, onChange, onBlur }));
  const isWriting = markdown === undefined;
  const offersMentions = isWriting && kbGuid !== store.personalKbGuid;

  const options = useMemo((): EditorOptions => {
    const mentions: EditorCallbacks = {
      async onGetMentionItems(_editor, keyword) {
        const all = latest.current.members;
        return (keyword ? matchSorter(all, keyword, { keys: ["alias"] }) : all).map((member) => ({
          id: member.userId,
          text: `${member.alias}(${member.userId})`,
          iconUrl: userApi.getUserAvatar(member.userGuid),
          data: member,
        }));
      },
      onMentionCreateData(_editor, { id, iconUrl, text }) {
        const alias = latest.current.members.find(({ userId }) => userId === id)?.alias;
        return { iconUrl, text: alias ?? text, mentionId: id };
      },
    };
    return {
      local: true,
      titleInEditor: false,
      lineNumber: false,
      placeholder: formatText("placeholder.comment"),
      initLocalData: markdown ? window.Brindle.markdown2Doc(markdown.replaceAll("&#64;", "@")) : draft,
      themeMode: store.display.theme,
      hideBlockMenuButton: true,
      hideBlockIcon: true,
      hideComments: true,
      disableQuickInsert: true,
      maxLength: MAX_COMMENT_LENGTH,
      callbacks: {
        ...(offersMentions && mentions),
        onLoad(loaded) {
          if (!isWriting) return;
          const last = loaded.getBlockById(loaded.data().blocks.at(-1)?.id ?? "");
          if (last) loaded.selectBlock(last, -1, -1);
          loaded.focus();
        },
        onStatusChanged: (changed) =>
          queueMicrotask(() => changed.loaded && latest.current.onChange?.(changed.toMarkdown(), changed.data())),
        onBlur(_editor, { relatedTarget }) {
          const isInPopup = relatedTarget instanceof Element && relatedTarget.closest(".tippy-box");
          if (!isInPopup && document.hasFocus()) latest.current.onBlur?.();
        },
      },
    };
  }, [markdown, draft, isWriting, offersMentions, store, userApi]);

  useImperativeHandle(ref, () => ({
    insertMention() {
      editor.current?.focus(-1);
      void editor.current?.insertEmptyBox("mention");
    },
    read() {
      editor.current?.finishDroppedComposition();
      return editor.current?.toMarkdown().trim() ?? "";
    },
    clear: () => void editor.current?.loadLocalBlocks([]),
  }));
  const hold = useCallback((created: Editor) => void (editor.current = created), []);

  return (
    <Frame className={isWriting ? "orv-comment-editor writing" : "orv-comment-editor"}>
      <DesktopEditor
        appId=""
        docId=""
        accessToken=""
        userId={account.userGuid}
        displayName={account.displayName || account.userId}
        permission={isWriting ? "w" : "r"}
        options={options}
        onCreate={hold}
      />
    </Frame>
  );
}

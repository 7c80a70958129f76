import type { BoxData, CommentData, DocBlock, DocData } from "../../../commons/index.ts";
import type { WikiLinkItem } from "../blocks/box/wikiLinkBox.ts";
import type { SelectionDetail } from "../blocks/selection/SelectionDetail.ts";
import type { TableSelection } from "../blocks/table/TableSelection.ts";
import type { CommandItem } from "../interface/CommandItem.ts";
import type { CommandStatus } from "../interface/commands.ts";
import type { EditorError } from "../interface/errors.ts";
import type { QuickInsertMenuItem } from "../interface/QuickInsertMenuItem.ts";
import type { PreviewInfo } from "../office-files/preview.ts";
import type { BlockData } from "../text/BlockData.ts";
import type { RichTextDocument } from "../text/RichTextDocument.ts";
import type { RichTextOperations } from "../text/RichTextOperations.ts";
import type { SuggestItem } from "../ui/suggest/SuggestOptions.ts";
import type { Editor } from "./Editor.ts";
import type { WebPageSite } from "./EditorOptions.ts";
import type { DocTemplate } from "./templates/DocTemplatesOptions.ts";
import type { TocEntry } from "./toc.ts";
import type { NoteImage } from "./uploads/resourceUrls.ts";

type Hook<Args extends unknown[] = [], Answer = void> = (editor: Editor, ...args: Args) => Answer;
/** A truthy answer means that the host has handled it, and the editor does no more. */
type Handler<Args extends unknown[]> = Hook<Args, unknown>;
type Awaitable<T> = T | Promise<T>;
/** A record whose fields belong to one embed or box type. */
type Fields = Record<string, unknown>;
type Place = "menu" | "fixed" | "hover";

interface DocumentCallbacks {
  onLoad?: Hook<[data: DocData]>;
  /** A failed assertion that nobody caught arrives as its message alone, in every editor of the page. */
  onError?: Hook<[error: EditorError | string]>;
  /** Answers a fresh token for the editing service. An `AccessDeniedError` means that the user has lost the note. */
  onReauth?: (userId: string, docId: string, permission: string) => Promise<string>;
  onLocalDataUpdated?: Hook<[stored: { ver: number; syncVer: number; id: string; data: DocData }]>;
  onCreatedOnlineDoc?: Hook;
  onRevertVersion?: Hook<[revertedBy: unknown]>;
  onReadonlyChange?: Hook<[readonly: boolean]>;
  /** True with every local change; false whenever the service has confirmed them all. */
  onStatusChanged?: Hook<[dirty: boolean]>;
  /** Local documents only, a second after the last change. */
  onChange?: Hook;
  onSave?: Hook<[data: DocData]>;
  onTitleChanged?: Hook<[docId: string, title: string]>;
  onLoadBlocks?: Hook<[container: HTMLElement, blocks: DocBlock[]]>;
  onRemoteUserChanged?: Hook<
    [users: { userId: string; displayName: string; avatarUrl?: string; rainbowIndex: number }[], change: unknown]
  >;
  onCustomMessage?: Hook<[data: unknown]>;
}

interface ViewCallbacks {
  onKeyDown?: Handler<[event: KeyboardEvent]>;
  onSelectionChanged?: Hook<[detail: SelectionDetail, mouseDown: boolean]>;
  onBlur?: Hook<[event: FocusEvent]>;
  onClickLink?: Handler<[event: MouseEvent, link: HTMLElement]>;
  onHoverImage?: Hook<[block: HTMLElement | null, image: HTMLImageElement | null]>;
  onSelectImage?: Hook<[block: HTMLElement, image: HTMLImageElement | null]>;
  /** Replaces the editor's own scrolling to the caret. */
  onScrollIntoView?: Hook<[scrollContainer: HTMLElement, element: HTMLElement]>;
  onGetCurrentScale?: Hook<[], number>;
  isSetScale?: Hook<[], boolean>;
  onCommandStatusChanged?: Hook<[status: CommandStatus]>;
  onBlockFocusChanged?: Hook<[block: HTMLElement, focused: boolean]>;
  onBlockMouseEnter?: Hook<[block: HTMLElement, event: MouseEvent]>;
  onBlockMouseLeave?: Hook<[block: HTMLElement, event: MouseEvent]>;
  onTableSelectionChanged?: Hook<[cells: TableSelection | null, rect: DOMRect | null]>;
  onUpdateToc?: Hook<[toc: TocEntry[]]>;
  onClickTocItem?: Hook<[event: MouseEvent, heading: HTMLElement, link: HTMLElement]>;
  onUpdateLayout?: Hook<[layout: { comments: boolean }]>;
  onFormatDate?: Hook<[timeMs: number], string>;
  onBuildUserAvatarUrl?: Hook<[userId: string], string>;
}

interface ClipboardCallbacks {
  /** Here and for a cut, it is a falsy answer that stops the editor. */
  onBeforeCopyAction?: Hook<[block: HTMLElement], unknown>;
  onBeforeCutAction?: Hook<[block: HTMLElement], unknown>;
  onBeforePaste?: Handler<[event: ClipboardEvent]>;
  onAfterPaste?: Hook<[event: ClipboardEvent]>;
  /** May answer a document to paste instead. */
  onBeforePasteInBlock?: Hook<
    [
      block: HTMLElement,
      pasted: { doc?: DocData; text?: string; html?: string; fromEditor?: boolean; detail: SelectionDetail },
    ],
    Awaitable<DocData | null | undefined>
  >;
  onBeforePasteDoc?: Hook<[doc: DocData], Awaitable<DocData>>;
  onCopyToClipboard?: Hook<
    [copied: { html: string; text: string; doc: DocData }],
    { html: string; text: string } | undefined
  >;
  /** Answers the new address of each resource name. */
  onCopyResourcesFromOtherServer?: Hook<[server: string, resourceNames: string[]], Awaitable<Record<string, string>>>;
  onExecutePaste?: Hook;
  onCodeCopied?: Hook<[text: string]>;
}

interface BlockCallbacks {
  /** Answers items to add to those built so far. */
  onGetBlockCommand?: Hook<
    [block: HTMLElement, detail: SelectionDetail, place: Place, element: HTMLElement | null, items: CommandItem[]],
    CommandItem[]
  >;
  onGetBlockToolbarOptions?: Hook<[block: HTMLElement, detail: SelectionDetail, place: Place], CommandItem[] | null>;
  onBlockMenuButtonClick?: Hook<[block: HTMLElement, event: MouseEvent]>;
  onShowBlockMenu?: Handler<[block: HTMLElement, items: CommandItem[]]>;
  onUpdateBlockText?: Hook<[block: HTMLElement, change: RichTextOperations | RichTextDocument]>;
  onQuickInput?: Handler<[event: KeyboardEvent | null, block: HTMLElement, textBefore: string, offset: number]>;
  onQuickInsertClicked?: Handler<[item: QuickInsertMenuItem]>;
  onInsertOfficeMenuClicked?: Hook<[block: HTMLElement, offset: number, origin: "QuickInsert" | "BlockMenu"]>;
  onSelectFileUpload?: Hook<[container: HTMLElement, index: number, embedType: "image"]>;
  verifyUploadImage?: (file: File) => unknown;
  onCheckboxChanged?: Hook<[text: string, data: Partial<BlockData>, mentions: BoxData[], dates: BoxData[]]>;
  onClickListNumber?: Hook<[block: HTMLElement, info: { rect: DOMRect; status: Fields }]>;
  onGetListNumber?: Hook<[level: number, start: number], string>;
  onAddMention?: Hook<[block: HTMLElement, detail: SelectionDetail]>;
  onMarkerCreated?: Hook<[text: string, data: BlockData]>;
}

interface BoxCallbacks {
  onGetMentionItems?: Hook<[keyword: string], Awaitable<SuggestItem[]>>;
  onRenderAutoSuggestItem?: Hook<[item: SuggestItem], HTMLElement>;
  /** No answer cancels the mention. */
  onMentionCreateData?: Hook<[item: SuggestItem], Awaitable<Fields | null | undefined>>;
  onMentionCreated?: Hook<[data: BoxData, box: HTMLElement]>;
  onMentionInserted?: Hook<[data: BoxData, block: HTMLElement, offset: number]>;
  onMentionClicked?: Hook<[data: BoxData, block: HTMLElement]>;
  onCreateMentionPhoneOrEmail?: Hook<[text: string], Awaitable<Fields>>;
  onCreateReplyCommentMention?: Hook<[userId: string, displayName: string, avatarUrl: string], Fields>;
  onGetTagItems?: Hook<[keyword: string], Awaitable<string[]>>;
  onTagInserted?: Hook<[tag: string, block: HTMLElement, offset: number]>;
  onTagClicked?: Hook<[tag: string]>;
  onGetWikiLinkItems?: Hook<[keyword: string], Awaitable<WikiLinkItem[]>>;
  onGetWikiLinkName?: Hook<[data: BoxData], string | null | undefined>;
  onCreateWikiLinkId?: Hook<[name: string], Awaitable<string>>;
  onWikiLinkInserted?: Hook<[data: BoxData, block: HTMLElement, offset: number]>;
  onWikiLinkClicked?: Hook<[data: BoxData, event: MouseEvent]>;
  onFileInserted?: Hook<[data: BoxData, block: HTMLElement, offset: number]>;
  onFileClicked?: Hook<[data: BoxData, block: HTMLElement, event: MouseEvent]>;
  onInputClicked?: Hook<[data: BoxData, event: MouseEvent]>;
  onImageClicked?: Handler<
    [
      block: HTMLElement,
      src: string,
      allImages: NoteImage[],
      doubleClick: boolean,
      target: HTMLElement,
      event: MouseEvent,
      info: { link?: string },
    ]
  >;
}

interface MediaCallbacks {
  /** Local documents only, like `onBuildResourceUrl`. Answers the resource's name. */
  onUploadResource?: Hook<[file: File, onProgress: (error: unknown, percentage: number) => void], Awaitable<string>>;
  onBeforeUploadResource?: Hook<[file: File], unknown>;
  onBuildResourceUrl?: Hook<[resourceName: string, fileName?: string], string>;
  onMediaUploadProgress?: Hook<[embed: HTMLElement, percentage: number]>;
  onRenderMediaPlayer?: Hook<[container: HTMLElement, data: Fields, kind: "audio" | "video"]>;
  onUpdateMediaSrc?: Hook<[container: HTMLElement, src: string, data: Fields]>;
  onImageError?: Hook<[image: HTMLImageElement]>;
  onDownloadImage?: Hook<[src: string, download: (src: string) => Promise<File | null>], Awaitable<File | null>>;
  onSaveImage?: Hook<[image: HTMLImageElement, fileName?: string]>;
  onOpenOffice?: Handler<[blockOrBox: HTMLElement, file: Fields, event: Event]>;
  onEditOffice?: Hook<[blockOrBox: HTMLElement, file: Fields, event: Event]>;
  onSaveOffice?: Hook<[block: HTMLElement, file: Fields, event: Event]>;
  onPreviewOffice?: Handler<[block: HTMLElement, file: Fields, action: "open" | "preview", event: Event]>;
  onFileCardClicked?: Handler<[src: string, file: Fields]>;
  onRenderFileCardIcon?: Hook<[file: Fields, icon: HTMLElement], Promise<string>>;
  onCreatePreviewUrl?: Hook<[block: HTMLElement, phase: "start" | "end"]>;
  onGetPreviewInfo?: Hook<[src: string, file: Fields], Awaitable<PreviewInfo | undefined>>;
  onGetFileDownloadUrl?: Hook<[file: Fields], Awaitable<string | undefined>>;
  onGetChartJsData?: Hook<[sourceName: string], Awaitable<Fields>>;
  onCreateDrawIoFrame?: Hook<[], Awaitable<HTMLIFrameElement>>;
  onCloseDrawIoFrame?: Hook<[frame: HTMLIFrameElement]>;
  onBeginInitDrawIo?: Hook<[block: HTMLElement]>;
  onEndInitDrawIo?: Hook<[block: HTMLElement]>;
  onClickWebPageHelp?: Hook<[site: WebPageSite]>;
  onDocSnapshotClicked?: Hook<[block: HTMLElement, snapshot: Fields, event: MouseEvent]>;
  onRecognizeLink?: Hook<
    [link: string, block: HTMLElement, where: { offset: number; count: number }],
    Awaitable<Fields | null | undefined>
  >;
}

interface CommentCallbacks {
  onSendComment?: Hook<[comment: CommentData, blocks: DocBlock[]]>;
  onCancelComment?: Hook<[comment?: CommentData, blocks?: DocBlock[]]>;
  onReplyComment?: Hook<[reply: CommentData, blocks: DocBlock[]]>;
  onCommentReplied?: Hook<[toUserId: string, commentText: string, replyText: string]>;
  onCommentInserted?: Hook<[commentId: string, commentedText: string, commentText: string, block: HTMLElement]>;
}

interface ToolCallbacks {
  onApplyTemplate?: Hook<[template: DocTemplate], Awaitable<void>>;
  onChooseTemplate?: Hook;
  onCreateTemplate?: Hook;
  onTemplateChooserStatusChanged?: Hook<[chooser: HTMLElement | null, status: "visible" | "hide"]>;
  onReplaceAll?: Hook<[count: number, findText: string, replacement: string]>;
}

/**
 * The only way from an editor to its host. The record is shared, not copied, and none of it is called after `destroy`.
 * What a hook throws goes to the operation that called it, except from `onChange`, `onStatusChanged` and
 * `onMediaUploadProgress`.
 */
export interface EditorCallbacks
  extends
    DocumentCallbacks,
    ViewCallbacks,
    ClipboardCallbacks,
    BlockCallbacks,
    BoxCallbacks,
    MediaCallbacks,
    CommentCallbacks,
    ToolCallbacks {}

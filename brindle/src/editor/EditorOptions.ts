import type { DocData } from "../../../commons/index.ts";
import type { BlockMenuItem } from "../interface/CommandItem.ts";
import type { FilePreviewType } from "../interface/enums.ts";
import type { QuickInsertMenuItem } from "../interface/QuickInsertMenuItem.ts";
import type { AutoSuggest, ContextMenu, FloatMenu, ModalDialog, TextToolbar, Tooltip } from "../interface/widgets.ts";
import type { MessageTable } from "../locale/i18n.ts";
import type { EditorCallbacks } from "./EditorCallbacks.ts";
import type { OpRecord } from "../ot/service/records.ts";
import type { DocTemplatesOptions } from "./templates/DocTemplatesOptions.ts";

export type ThemeMode = "auto" | "dark" | "light";
export type MediaKind = "image" | "video" | "audio" | "office";

/** A site whose pages can be embedded. */
export interface WebPageSite {
  name: string;
  type: string;
  helpLink: string;
  helpHtml: string;
  icon: string;
}

/** Where the scripts are that the editor loads on demand; by default it takes the copies of the build. */
export interface ScriptAddresses {
  prismCore?: string;
  prismLoader?: string;
  mathjax?: string;
  chartjs?: string;
  pageRenderer?: string;
  /** The web font's style sheet for exported pages. */
  openSans?: string;
  revealjs?: { js: string[]; css: string[] };
  mermaid?: string;
  /** Base address of the rendering server. */
  plantuml?: string;
  /** The drawing library, then the renderer. */
  flowchart?: string[];
  /** The page of the diagram editor. Like `plantuml` it is an outside service, and has no default. */
  drawioIframe?: string;
}

interface SourceOptions {
  /** Base address of the editing service; by default the page's own host. */
  serverUrl?: string;
  offline?: boolean;
  /** The user's id, on a device that several may use: each has their own offline copies and unconfirmed edits. */
  offlineOwner?: string;
  /** No editing service: the document lives in this editor only. */
  local?: boolean;
  /** Content of a local document; implies `local`. */
  initLocalData?: DocData;
  /** Stored operations to show on top of `initLocalData`, as a version. */
  initLocalDataOps?: OpRecord[];
  playOps?: boolean;
  /** In ms between two played operations. */
  playOpsSpeed?: number;
  /** A local editor signs in all the same, to reach resources. */
  localNeedAuth?: boolean;
  isHistory?: boolean;
  disableAutoCreateDoc?: boolean;
  template?: DocData;
  templateValues?: Record<string, unknown>;
  /** The first block is the note's title. */
  titleInEditor?: boolean;
  initTitle?: string;
  readonly?: boolean;
  /** Offer only what Markdown can hold. */
  markdownOnly?: boolean;
  /** The host's own; never read here. */
  custom?: unknown;
}

interface LookOptions {
  /** Like `customLangText`, `icons` and the theme, it holds for all editors of the page. */
  lang?: string;
  customLangText?: MessageTable;
  themeMode?: ThemeMode;
  /** The older form of `themeMode`: true is "auto", false is "light". */
  allowDarkMode?: boolean;
  /** Of other users' carets and of chart series; at least two. */
  colors?: string[];
  selectionColors?: string[];
  icons?: Record<string, string>;
  isMobile?: boolean;
  lineNumber?: boolean;
  placeholder?: string;
  titlePlaceholder?: string;
  readonlyTitlePlaceholder?: string;
  contentPlaceholder?: string;
  hideBlockIcon?: boolean;
  hideBlockMenu?: boolean;
  hideBlockMenuButton?: boolean;
  showComplexBlockMenuButton?: boolean;
  hideBlockCommentButton?: boolean;
  hideComments?: boolean;
  zIndex?: Partial<
    Record<"popover" | "autoSuggest" | "popoverDialog" | "editableToolbar" | "menu" | "tooltip", number>
  >;
  popover?: { refuseOverflow?: boolean; overflowBoundary?: HTMLElement };
  defaultRootElement?: HTMLElement;
  defaultRootContainerExtendElement?: HTMLElement;
  disableRootContainerCustom?: boolean;
  scrollIntoViewIfNeeded?: boolean;
  /** Log failed assertions only inside an undo group. */
  debug?: boolean;
}

/** The host's own widgets in place of the editor's. */
interface WidgetOptions {
  autoSuggest?: AutoSuggest;
  tooltip?: Tooltip;
  textToolbar?: TextToolbar;
  contextMenu?: ContextMenu;
  floatMenu?: FloatMenu;
  dialog?: ModalDialog;
}

interface EditingOptions {
  /** Characters in the whole document. */
  maxLength?: number;
  /** An item indents only below a sibling, and takes its children along. */
  strictList?: boolean;
  disableDragListChildren?: boolean;
  disableInsertAfterLastLockedBlock?: boolean;
  disableQuickInsert?: boolean;
  /** By trigger character: whether it opens the quick-insert menu. */
  quickInsertMenuTrigger?: Record<string, boolean>;
  quickInsertMenus?: QuickInsertMenuItem[];
  blockMenuItems?: BlockMenuItem[];
  maxHeading?: number;
  disableMentions?: boolean;
  disableCalendar?: boolean;
  disableTex?: boolean;
  disableMindmap?: boolean;
  disableListBulletClick?: boolean;
  codeTabSize?: number;
  highlightMaxCodeLines?: number;
  disableContextMenu?: boolean;
  disableTableBorderBar?: boolean;
  disableTableResize?: boolean;
  hideTableToolbar?: boolean;
  defaultCellWidth?: number;
  /** Lets wide tables reach into the margins. A record without `enable` switches that off. */
  tableExtendBoundary?: {
    enable?: boolean;
    left?: number;
    right?: number;
    container?: HTMLElement;
    rightIgnoreComments?: boolean;
  };
  /** While read-only, keep showing the document as it was loaded. */
  disableRealTime?: boolean;
  disableLogout?: boolean;
  /** Always true inside the editor. */
  disableMarker?: boolean;
  commentsOptions?: {
    disableReply?: boolean;
    disableEdit?: boolean;
    disableQuickReply?: boolean;
    disableForReadonly?: boolean;
    pullThreshold?: number;
    scrollContainerForMobile?: HTMLElement;
  };
  deleteChildComments?: boolean;
  findDialog?: {
    popoverTarget?: HTMLElement;
    getReferenceClientRect?: (target: HTMLElement, panel: HTMLElement) => DOMRect;
  };
  docTemplates?: DocTemplatesOptions;
}

interface MediaOptions {
  /** In bytes. `all` covers only the embed types that have no member of their own here. */
  maxSize?: Partial<Record<MediaKind | "all", number>>;
  /** File extensions, like `allowedFiles` and `previewFiles`. */
  allowedMedias?: Partial<Record<MediaKind, string[]>>;
  allowedFiles?: string[];
  unknownMediaToOffice?: boolean;
  previewFiles?: string[];
  officeType?: FilePreviewType;
  acceptAllOfficeFiles?: boolean;
  acceptOfficeFilesMenuText?: string;
  officeMenuIcon?: string;
  disableOfficeDownload?: boolean;
  disableDropOfficeFile?: boolean;
  disableVideo?: boolean;
  disableAudio?: boolean;
  imageDefaultAlign?: "left" | "center" | "right" | "justify";
  insertEmptyImage?: boolean;
  insertEmptyImageOnQuickInput?: boolean;
  disableLazyLoading?: boolean;
  /** Address prefixes that pictures may have besides "http:" and "https:". */
  resourceProtocol?: string[];
  officeConverter?: Record<string, unknown>;
  allowedWebPages?: WebPageSite[];
  /** Site types to leave out of the default `allowedWebPages`. */
  ignoreWebPages?: string[];
  cdn?: ScriptAddresses;
}

/** All that a host sets up about an editor, except which document it shows. The editor keeps a shallow copy. */
export interface EditorOptions extends SourceOptions, LookOptions, WidgetOptions, EditingOptions, MediaOptions {
  callbacks?: EditorCallbacks;
}

/** The editor's copy, with the defaults that are settled at construction. */
export type ResolvedOptions = EditorOptions &
  Required<Pick<EditorOptions, "tableExtendBoundary" | "isMobile" | "colors" | "selectionColors" | "allowedWebPages">>;

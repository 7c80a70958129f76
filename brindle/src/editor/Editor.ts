import { assert, type DocData, type DocMeta, type DocOp } from "../../../commons/index.ts";
import { createBlockData, createEmbedBlockData, saveData } from "../blocks/blockData.ts";
import { getBlockId, isBlockExclusive, isEntireSelected } from "../blocks/blockElement.ts";
import { getBlockInlineStyle, isBlockQuoted } from "../blocks/blockFields.ts";
import { isBlockLocked } from "../blocks/blockLock.ts";
import { registerBlockType } from "../blocks/blockRegistry.ts";
import { handleCopy, handleCut } from "../blocks/clipboard/clipboardActions.ts";
import { insertDoc, insertMarkdown } from "../blocks/clipboard/insertDocument.ts";
import { pastePlainText } from "../blocks/clipboard/pasteText.ts";
import { getCaretPosDeep, getCurrentBlockIndex } from "../blocks/container/caretPos.ts";
import { getDetailCommandStatus, updateCommandStatus } from "../blocks/container/commandStatus.ts";
import { updateBlockToolsFixedButton } from "../blocks/container/fixedButtons.ts";
import * as navigation from "../blocks/container/navigation.ts";
import { deleteBlock } from "../blocks/deleteBlock.ts";
import { collapseHeadingBlock, expandHeadingBlock, isCollapsed, revealBlock } from "../blocks/HeadingBlock.ts";
import { HeadingBlockScroll } from "../blocks/HeadingBlockScroll.ts";
import { getLinkInfo, setLinkInfo } from "../blocks/link/Link.ts";
import { tellListPlaces } from "../blocks/list/listPlaces.ts";
import { AgentSelector } from "../blocks/selection/AgentSelector.ts";
import { getBlockCommandStatus, getCommandStatus } from "../blocks/selection/commandStatus.ts";
import { getSelectionDetail } from "../blocks/selection/readSelection.ts";
import { selectBox } from "../blocks/selection/selectBlocks.ts";
import { getSelectedBlocks, isSelectionWritable } from "../blocks/selection/selectedBlocks.ts";
import type { SelectionDetail } from "../blocks/selection/SelectionDetail.ts";
import { getSelectedText, selectionToDoc } from "../blocks/selection/selectionToDoc.ts";
import { adjustAllTextInputSize } from "../blocks/text-element/TextInput.ts";
import { EditorBlockCommentButton } from "../comment/EditorBlockCommentButton.ts";
import { EDITOR_VERSION } from "../constant/version.ts";
import { FindDialog } from "../find/FindDialog.ts";
import { clearHighlight, highlightEditorText } from "../find/highlight.ts";
import type { EditorAuth } from "../interface/EditorAuth.ts";
import type * as widgets from "../interface/widgets.ts";
import { mergeLang, setLang } from "../locale/i18n.ts";
import type { OtClient } from "../ot/OtClient.ts";
import type { OnlineUser } from "../ot/presenceMessages.ts";
import { updateImageResizeTool } from "../plugins/embeds/image/ImageResizeTool.ts";
import { insertWebpage } from "../plugins/embeds/webpage/insertWebpage.ts";
import { blockDataToDocBlock } from "../text/BlockData.ts";
import type { CaretRecord } from "../text/RichTextDocument.ts";
import { AutoSuggest } from "../ui/suggest/AutoSuggest.ts";
import { BlockMenuButton } from "../ui/blockMenu/BlockMenuButton.ts";
import { showDialog } from "../ui/dialog/showDialog.ts";
import { ContextMenu } from "../ui/menu/ContextMenu.ts";
import { EditorEditableToolbar } from "../ui/toolbar/EditorEditableToolbar.ts";
import { FloatMenu } from "../ui/menu/FloatMenu.ts";
import { TextToolbar } from "../ui/toolbar/TextToolbar.ts";
import { Tooltip } from "../ui/Tooltip.ts";
import { UndoState } from "../undo/UndoState.ts";
import { createElement } from "../utils/dom.ts";
import { setIcons } from "../utils/icons.ts";
import { getAllChanges, highlightChanges } from "../version/changeMarks.ts";
import { showOps } from "../version/showOps.ts";
import * as arranging from "./blockArranging.ts";
import * as properties from "./blockProperties.ts";
import * as boxes from "./boxes.ts";
import { keepPlace } from "./caretPlace.ts";
import * as commands from "./commands.ts";
import * as comments from "./comments.ts";
import * as compositionLock from "./compositionLock.ts";
import type { EditorCallbacks } from "./EditorCallbacks.ts";
import { createRootContainer, createRootElement } from "./editorElements.ts";
import type { EditorOptions, ResolvedOptions, ThemeMode } from "./EditorOptions.ts";
import { EditorState } from "./EditorState.ts";
import { EditorUndoHost } from "./EditorUndoHost.ts";
import * as edits from "./edits.ts";
import { endComposition, finishDroppedComposition } from "./events/composition.ts";
import * as exporting from "./exporting.ts";
import { setDocTemplates } from "./templates/selectTemplate.ts";
import * as wholeNote from "./wholeNoteExports.ts";
import * as history from "./history.ts";
import * as insertion from "./insertBlock.ts";
import { insertCode } from "./insertCode.ts";
import { insertLayout, insertTable } from "./insertTable.ts";
import * as diagrams from "./insertDiagrams.ts";
import { insertEmbed, insertHorizontalLine, updateEmbedData } from "./insertEmbed.ts";
import * as lifecycle from "./lifecycle.ts";
import * as loading from "./loading.ts";
import * as locks from "./locks.ts";
import { keepingOwnSelections } from "./ownSelection.ts";
import * as permissions from "./permissions.ts";
import { updatePlaceholder } from "./placeholders.ts";
import * as queries from "./queries.ts";
import * as registry from "./registry.ts";
import * as connection from "./remote/connection.ts";
import { Presence } from "./remote/Presence.ts";
import { updateDocumentByRemoteOps } from "./remote/remoteOps.ts";
import * as versions from "./remote/versions.ts";
import { resolveOptions, resolveThemeMode } from "./resolveOptions.ts";
import * as scrolling from "./scrolling.ts";
import * as selection from "./selection.ts";
import { play } from "./slideShow.ts";
import * as stored from "./storedBlocks.ts";
import * as submit from "./submit.ts";
import * as textEdits from "./textEdits.ts";
import { getBlockTocInfo, updateEditorToc } from "./toc.ts";
import * as fileEdits from "../office-files/fileEdits.ts";
import { insertEmptyImage } from "../plugins/embeds/image/showAddImageDialog.ts";
import * as media from "./uploads/insertMedia.ts";
import * as resourceUrls from "./uploads/resourceUrls.ts";
import { noticePlaceholder } from "./uploads/resumeUploads.ts";
import * as runningUploads from "./uploads/runningUploads.ts";
import * as uploads from "./uploads/uploads.ts";
import * as view from "./viewModes.ts";
import * as waiting from "./waitingStyles.ts";

/**
 * One view of one document on one host element, and the face that hosts, blocks and widgets see of it. This file is the
 * table of contents: each operation is a line that names the function doing the work, where its contract is written.
 * The operations written as fields are bound, so they can be passed on as they are.
 */
export class Editor extends EditorState {
  static readonly editors = registry.editors;
  static readonly commandTargetCallbacks = registry.commandTargetCallbacks;
  static readonly getEditor = registry.getEditor;
  static readonly setEditor = registry.setEditor;
  static readonly getEditorById = registry.getEditorById;
  static readonly getRootEditor = registry.getRootEditor;
  static readonly registerCurrentCommandTarget = registry.registerCurrentCommandTarget;
  static readonly onRegisterCurrentCommandTarget = registry.getCurrentCommandTarget;
  static readonly setCommandTargetCallback = registry.setCommandTargetCallback;
  static readonly getCurrentCommandTarget = registry.getCurrentCommandTarget;
  static readonly getCurrentCommandBlock = registry.getCurrentCommandBlock;
  static readonly getCurrentCommandEditor = registry.getCurrentCommandEditor;
  static readonly selectCurrentCommandTargetBlock = registry.selectCurrentCommandTargetBlock;
  static readonly getVisiblePopover = registry.getVisiblePopover;
  static readonly hideCurrentPopover = registry.hideCurrentPopover;
  static readonly setCursor = view.setCursor;
  static readonly fixTextData = blockDataToDocBlock;
  static readonly registerBlockType = registerBlockType;

  static get commandTarget(): registry.CommandTarget | null {
    return registry.getCurrentCommandTarget();
  }

  readonly options: ResolvedOptions;
  themeMode: ThemeMode;
  /** Carries the classes of the editor's state. */
  readonly rootElement: HTMLElement;
  readonly rootContainerElement: HTMLElement;
  readonly loader: HTMLElement;
  readonly undoState: UndoState = new UndoState(new EditorUndoHost(this));
  readonly agentSelector: AgentSelector;
  /** Opens one document in its life, so each reload gets a new one. */
  otClient: OtClient;
  readonly presence: Presence;
  readonly headingScroll: HeadingBlockScroll | null;

  readonly autoSuggest: widgets.AutoSuggest;
  readonly tooltip: widgets.Tooltip | null;
  readonly textToolbar: widgets.TextToolbar;
  readonly editableToolbar: widgets.EditableToolbar = new EditorEditableToolbar(this);
  readonly contextMenu: widgets.ContextMenu;
  readonly floatMenu: widgets.FloatMenu;
  readonly findDialog: FindDialog;
  readonly blockMenuButton: widgets.BlockMenuButton | null;
  readonly blockCommentButton: EditorBlockCommentButton | null;

  /** Empties the host element and starts to load. The outcome goes to `onLoad` or `onError`. */
  constructor(
    readonly editorElement: HTMLElement,
    options: EditorOptions,
    readonly auth: EditorAuth,
    readonly parentEditor: Editor | null = null,
  ) {
    super();
    setLang(options.lang);
    if (options.customLangText) mergeLang(options.customLangText);
    if (options.icons) setIcons(options.icons);
    this.options = resolveOptions(options);
    this.readonly = Boolean(options.readonly);
    this.offline = Boolean(options.offline);
    assert(auth.displayName, "no auth.displayName");
    assert(this.options.colors.length >= 2, "options.colors needs at least two colours");

    this.autoSuggest = options.autoSuggest ?? new AutoSuggest(this);
    this.tooltip = parentEditor || this.options.isMobile ? null : (options.tooltip ?? new Tooltip(this));
    this.textToolbar = options.textToolbar ?? new TextToolbar();
    this.contextMenu = options.contextMenu ?? new ContextMenu();
    this.floatMenu = options.floatMenu ?? new FloatMenu();
    this.blockMenuButton = options.hideBlockMenuButton ? null : new BlockMenuButton(this);
    const hasCommentButton = !(
      parentEditor ||
      options.hideComments ||
      options.hideBlockCommentButton ||
      options.markdownOnly
    );
    this.blockCommentButton = hasCommentButton ? new EditorBlockCommentButton(this) : null;
    this.findDialog = new FindDialog(this);
    this.headingScroll = parentEditor ? null : new HeadingBlockScroll(this);
    this.agentSelector = new AgentSelector(this);
    this.otClient = connection.createOtClient(this);
    this.presence = new Presence(this);

    // An editor that still lives in the host element could never be reached again.
    Editor.editors.get(editorElement)?.destroy();
    this.themeMode = resolveThemeMode(options);
    view.applyThemeMode(this.themeMode);
    this.rootElement = createRootElement(editorElement, options);
    this.rootContainerElement = createRootContainer(this);
    this.loader = createElement("div", ["editor-loader-ring"], this.rootElement);
    this.loader.style.display = "none";

    lifecycle.attach(this);
    this.loadDocument().then(
      () => lifecycle.watchRemovedElements(this),
      (error: unknown) => loading.reportLoadFailure(this, error),
    );
  }

  /** Empty once the editor is destroyed. */
  get callbacks(): EditorCallbacks {
    return this.options.callbacks ?? {};
  }

  get id(): string {
    return this.rootContainerElement.id;
  }

  get version(): string {
    return EDITOR_VERSION;
  }

  get destroyed(): boolean {
    return !this.rootContainerElement.isConnected;
  }

  // Life
  readonly loadDocument = this.forward(loading.loadDocument);
  readonly reload = this.forward(loading.reload);
  readonly redrawDocument = this.forward(loading.redrawDocument);
  readonly loadLocalData = this.forward(loading.loadLocalData);
  readonly takeInLocalData = this.forward(loading.takeInLocalData);
  readonly loadLocalBlocks = this.forward(loading.loadLocalBlocks);
  readonly resetContent = this.forward(lifecycle.resetContent);
  readonly clearEditorPlugin = this.forward(lifecycle.clearEditorPlugin);
  readonly destroy = this.forward(lifecycle.destroy);
  readonly isValid = (): boolean => Editor.editors.get(this.editorElement) === this;
  readonly isAllLoaded = this.forward(queries.isAllLoaded);
  readonly isLocal = (): boolean => Boolean(this.options.initLocalData || this.options.local);
  readonly isChildEditor = (): boolean => this.parentEditor !== null;
  readonly isHistory = (): boolean => Boolean(this.options.isHistory);
  readonly isMarkdownOnly = (): boolean => Boolean(this.options.markdownOnly);
  readonly isOffline = (): boolean => this.offline;
  readonly addEventListener = this.events.on.bind(this.events);
  readonly removeEventListener = this.events.off.bind(this.events);

  /** A local editor inside this one, for the same user, as for a comment. */
  createChildLocalEditor(element: HTMLElement, data: DocData, options: EditorOptions = {}): Editor {
    const inherited = { lang: this.options.lang, themeMode: this.themeMode };
    return new Editor(element, { ...inherited, ...options, local: true, initLocalData: data }, this.auth, this);
  }

  /** An editor of its own in which the same user only reads, as for an earlier version. */
  createReader(element: HTMLElement, options: EditorOptions): Editor {
    return new Editor(element, options, { ...this.auth, permission: "r" });
  }

  // The document
  readonly docId = (): string => this.auth.docId;
  readonly data = (): DocData => stored.getOpenDoc(this).data();
  readonly meta = (): DocMeta => this.data().meta ?? {};
  readonly docVersion = (): number | null => stored.getOpenDoc(this).version();
  readonly applyOps = (op: DocOp): void => stored.getOpenDoc(this).applyOps(op);
  readonly saveData = (): void => this.callbacks.onSave?.(this, this.data());
  readonly getBlockDataFromDoc = this.forward(stored.getBlockDataFromDoc);
  readonly getChildContainerData = this.forward(stored.getChildContainerData);
  readonly getChildEditorData = this.getChildContainerData;
  readonly getRootObjectName = navigation.getContainerKey;

  // Rights
  readonly setReadOnly = this.forward(view.setReadOnly);
  readonly isReadOnly = this.forward(permissions.isReadOnly);
  readonly isWritable = this.forward(permissions.isWritable);
  readonly isCommentable = this.forward(permissions.isCommentable);
  readonly isBlockWritable = this.forward(permissions.isBlockWritable);
  readonly canInsertBlockAt = this.forward(permissions.canInsertBlockAt);
  readonly isBlockLocked = isBlockLocked;
  readonly isParentBlockLocked = permissions.isParentBlockLocked;
  readonly getBlockLockInfo = this.forward(permissions.getBlockLockInfo);
  readonly lockBlock = this.forward(locks.lockBlock);
  readonly unlockBlock = this.forward(locks.unlockBlock);
  readonly setBlockLockPassword = this.forward(locks.setBlockLockPassword);
  readonly unlockBlockByPassword = this.forward(locks.unlockBlockByPassword);
  readonly isBlockUnlockedByPassword = (block: HTMLElement): boolean =>
    this.unlockedBlocksByPassword.has(getBlockId(block));

  // Finding containers, blocks and boxes
  readonly rootContainer = (): HTMLElement => this.rootContainerElement;
  readonly getContainerById = (id: string): HTMLElement | null =>
    navigation.findContainerById(this.rootContainer(), id);
  readonly isMainContainer = (node: Node): boolean => navigation.getParentContainer(node) === this.rootContainer();
  readonly getBlockById = (id: string): HTMLElement | null => navigation.findBlockById(this.rootContainer(), id);
  /** Call before a far block is measured to scroll to it: a long note that has just opened only guesses heights. */
  readonly settleHeights = (): void => navigation.settleHeights(this.rootContainer());
  readonly getBlockByIndex = navigation.getBlockByIndex;
  readonly getBlockContainer = navigation.getParentContainer;
  readonly getBlockIndex = navigation.getBlockIndex;
  readonly getCurrentBlockIndex = (): number => getCurrentBlockIndex(this);
  readonly getAllBlocks = this.forward(queries.getAllBlocks);
  readonly isTitleBlock = this.forward(permissions.isTitleBlock);
  readonly getBlockData = saveData;
  readonly createBlockData = this.forward(createBlockData);
  readonly createEmbedBlockData = this.forward(createEmbedBlockData);
  readonly getEmbedBlockEmbedData = this.forward(queries.getEmbedBlockEmbedData);
  readonly getBoxById = this.forward(queries.getBoxById);
  readonly getBoxData = this.forward(queries.getBoxData);
  readonly setBoxData = this.forward(queries.setBoxData);
  readonly getWikiBoxDataByLinkId = this.forward(queries.getWikiBoxDataByLinkId);
  readonly getLinkInfo = getLinkInfo;

  // The edits that all others are made of
  readonly insertBlock = this.forward(insertion.insertBlock);
  readonly batchInsertBlocks = this.forward(insertion.batchInsertBlocks);
  readonly fixTextBlockAtContainerEnd = this.forward(insertion.fixTextBlockAtContainerEnd);
  readonly deleteBlock = this.forward(deleteBlock);
  readonly replaceBlock = this.forward(edits.replaceBlock);
  readonly replaceContainerData = this.forward(edits.replaceContainerData);
  readonly updateBlockData = this.forward(edits.updateBlockData);
  readonly updateBlockText = this.forward(edits.updateBlockText);
  readonly splitTextBlock = this.forward(edits.splitTextBlock);
  readonly createChildContainer = this.forward(edits.createChildContainer);
  readonly createEmptyChildContainer = this.forward(edits.createEmptyChildContainer);
  readonly createEmptyChildContainerData = this.forward(edits.createEmptyChildContainerData);
  readonly createEmptyContainerBlockData = edits.createEmptyContainerBlockData;

  // Recording and submitting
  readonly submitInsertBlockAction = this.forward(submit.submitInsertBlockAction);
  readonly submitDeleteBlockAction = this.forward(submit.submitDeleteBlockAction);
  readonly submitReplaceBlockAction = this.forward(submit.submitReplaceBlockAction);
  readonly submitUpdateBlockDataAction = this.forward(submit.submitUpdateBlockDataAction);
  readonly submitBlockTextChanges = this.forward(submit.submitBlockTextChanges);
  readonly submitInsertContainerAction = this.forward(submit.submitInsertContainerAction);
  readonly submitInsertContainersAction = this.forward(submit.submitInsertContainersAction);
  readonly isDirty = (): boolean => this.dirty;
  readonly onDirty = this.forward(submit.onDirty);
  readonly onClean = this.forward(submit.onClean);
  readonly onChange = this.debounced(() => submit.reportChange(this), 1000);
  readonly undo = this.forward(history.undo);
  readonly redo = this.forward(history.redo);
  readonly beginUndoGroup = this.forward(history.beginUndoGroup);
  readonly endUndoGroup = this.forward(history.endUndoGroup);
  readonly inUndoGroup = <Result>(work: () => Result): Result => history.inUndoGroup(this, work);

  // Commands
  readonly executeBlockCommand = this.forward(commands.executeBlockCommand);
  readonly executeTextCommand = this.forward(commands.executeTextCommand);
  readonly applyTextCustomStyle = this.forward(commands.applyTextCustomStyle);
  readonly clearSelectedContents = this.forward(commands.clearSelectedContents);
  readonly getCommandStatus = this.forward(getCommandStatus);
  readonly getBlockCommandStatus = this.forward(getBlockCommandStatus);
  readonly getDetailCommandStatus = this.forward(getDetailCommandStatus);
  readonly updateCommandStatus = this.debounced(() => updateCommandStatus(this, this.getSelectionDetail()), 100);
  readonly addWaitingCommand = this.forward(waiting.addWaitingCommand);
  readonly getWaitingCommand = this.forward(waiting.getWaitingCommand);
  readonly clearWaitingCommand = this.forward(waiting.clearWaitingCommand);

  // Whole blocks
  readonly insertCode = this.forward(insertCode);
  readonly insertTable = this.forward(insertTable);
  readonly insertLayout = this.forward(insertLayout);
  readonly insertEmbed = this.forward(insertEmbed);
  readonly insertHorizontalLine = this.forward(insertHorizontalLine);
  readonly updateEmbedData = this.forward(updateEmbedData);
  readonly insertMermaid = this.forward(diagrams.insertMermaid);
  readonly insertDrawIO = this.forward(diagrams.insertDrawIO);
  readonly insertChart = this.forward(diagrams.insertChart);
  readonly insertDocSnapshot = this.forward(diagrams.insertDocSnapshot);
  readonly insertWebpage = this.forward(insertWebpage);
  readonly cloneBlock = this.forward(arranging.cloneBlock);
  readonly moveBlock = this.forward(arranging.moveBlock);
  readonly replaceBlockToText = this.forward(arranging.replaceBlockToText);
  readonly setBlockPadding = this.forward(properties.setBlockPadding);
  readonly indentBlock = this.forward(properties.indentBlock);
  readonly outdentBlock = this.forward(properties.outdentBlock);
  readonly setBlockStyleState = this.forward(properties.setBlockStyleState);
  readonly alignBlock = this.forward(properties.alignBlock);
  readonly isBlockQuoted = isBlockQuoted;
  readonly setBlockQuoted = this.forward(properties.setBlockQuoted);
  readonly getBlockInlineStyle = getBlockInlineStyle;
  readonly addBlockInlineStyle = this.forward(properties.addBlockInlineStyle);
  readonly setBlockMarkerData = this.forward(properties.setBlockMarkerData);
  readonly setBlockMarkerExpired = this.forward(properties.setBlockMarkerExpired);
  readonly isBlockMarkerExpired = properties.isBlockMarkerExpired;
  readonly blinkBlock = this.forward(properties.blinkBlock);

  // Text
  readonly setTitle = this.forward(textEdits.setTitle);
  readonly titleFromEditor = this.forward(textEdits.titleFromEditor);
  readonly insertBlockText = this.forward(textEdits.insertBlockText);
  readonly pastePlainText = this.forward(pastePlainText);
  readonly deleteBlockText = this.forward(textEdits.deleteBlockText);
  readonly insertTextBlock = this.forward(textEdits.insertTextBlock);
  readonly insertCheckbox = this.forward(textEdits.insertCheckbox);
  readonly replaceBoxToText = this.forward(textEdits.replaceBoxToText);
  readonly recognizeNormalLink = this.forward(textEdits.recognizeNormalLink);
  readonly setLinkInfo = this.forward(setLinkInfo);

  // In and out
  readonly insertDoc = this.forward(insertDoc);
  readonly insertMarkdown = this.forward(insertMarkdown);
  readonly handleCopy = this.forward(handleCopy);
  readonly handleCut = this.forward(handleCut);
  readonly selectionToHtml = this.forward(exporting.selectionToHtml);
  readonly toMarkdown = this.forward(exporting.toMarkdown);
  readonly toHtml = this.forward(wholeNote.toHtml);
  readonly wrapHtml = this.forward(wholeNote.wrapHtml);
  readonly toPlainText = this.forward(wholeNote.toPlainText);
  readonly toImage = this.forward(wholeNote.toImage);
  readonly updateDocThumbnail = this.forward(wholeNote.updateDocThumbnail);
  readonly print = this.forward(wholeNote.print);
  readonly toDocx = this.forward(wholeNote.toDocx);

  // Inline boxes
  readonly insertBox = this.forward(boxes.insertBox);
  readonly insertEmptyBox = this.forward(boxes.insertEmptyBox);
  readonly editBox = this.forward(boxes.editBox);
  readonly updateBoxData = this.forward(boxes.updateBoxData);
  readonly getBoxInsertTarget = this.forward(boxes.getBoxInsertTarget);
  readonly insertImageBox = this.forward(boxes.insertImageBox);
  readonly insertInput = this.forward(boxes.insertInput);
  readonly insertTextInput = this.forward(boxes.insertTextInput);
  readonly insertCheckInput = this.forward(boxes.insertCheckInput);
  readonly insertSelect = this.forward(boxes.insertSelect);
  readonly insertAnchorBox = this.forward(boxes.insertAnchorBox);
  readonly insertFileBox = this.forward(boxes.insertFileBox);
  readonly insertWikiLink = this.forward(boxes.insertWikiLink);

  // Comments
  readonly checkCommentable = this.forward(comments.checkCommentable);
  readonly offersComments = (): boolean => this.isCommentable() && !this.options.hideComments && !this.isMarkdownOnly();
  readonly getComments = this.forward(comments.getComments);
  readonly getGroupComments = this.forward(comments.getGroupComments);
  readonly hasThread = (groupId: string): boolean => this.getGroupComments(groupId).length > 0;
  readonly getCommentData = this.forward(comments.getCommentData);
  readonly createComment = this.forward(comments.createComment);
  readonly addBlockComment = this.forward(comments.addBlockComment);
  readonly addCommentToBlock = this.forward(comments.addCommentToBlock);
  readonly commentImage = this.forward(comments.commentImage);
  readonly editComment = this.forward(comments.editComment);
  readonly updateCommentText = this.forward(comments.updateCommentText);
  readonly deleteComment = this.forward(comments.deleteComment);
  readonly updateCommentsCore = this.forward(comments.updateCommentsCore);
  readonly updateCommentsSoon = this.debounced(this.updateCommentsCore, 100);
  readonly updateCommentsAfterPause = this.debounced(this.updateCommentsCore, 1000);
  readonly updateComments = this.forward(comments.updateComments);
  readonly refreshComments = this.forward(comments.refreshComments);
  readonly updateCommentsPosition = (): void => this.commentsContainer?.fixGroupsPosition();
  readonly isCommentsVisible = (): boolean => this.commentsContainer?.isVisible() ?? false;
  readonly setCommentsVisible = this.forward(comments.setCommentsVisible);
  readonly isInComment = comments.isInComment;

  // Finding
  readonly showFindDialog = (): void => this.findDialog.show();
  readonly showReplaceDialog = (): void => this.findDialog.show({ showFindAndReplace: true });
  readonly highlightText = this.forward(highlightEditorText);
  readonly clearHighlight = this.forward(clearHighlight);

  // Headings
  readonly isHeadingBlockCollapsed = isCollapsed;
  readonly expandHeadingBlock = (block: HTMLElement): void => expandHeadingBlock(block);
  readonly collapseHeadingBlock = (block: HTMLElement): void => collapseHeadingBlock(block);
  /** Unfolds the sections that hide the block, on this page only. */
  readonly revealBlock = (block: HTMLElement): void => revealBlock(block, false);
  readonly processHeadingBlocks = this.forward(loading.processHeadingBlocks);
  readonly updateToc = this.forward(updateEditorToc);
  readonly scheduleTocUpdate = this.debounced(() => updateEditorToc(this), 1000);
  readonly getBlockTocInfo = getBlockTocInfo;
  readonly tellListPlacesSoon = this.debounced(() => tellListPlaces(this), 1000);
  readonly startHeadingBlockScrollListener: HeadingBlockScroll["start"] = (report) => this.headingScroll?.start(report);
  readonly stopHeadingBlockScrollListener = (): void => this.headingScroll?.stop();

  // Selection and focus
  readonly getSelectionDetail = this.forward(getSelectionDetail);
  readonly isInEditor = this.forward(selection.isInEditor);
  readonly hasFocus = this.forward(selection.hasFocus);
  readonly focus = this.forward(selection.focus);
  readonly selectBlock = selection.selectBlock;
  readonly selectBox = selectBox;
  readonly moveCaretTo = this.forward(selection.moveCaretTo);
  readonly getCaretPos = this.forward(getCaretPosDeep);
  readonly setCaretPos = this.forward(selection.setCaretPos);
  readonly fixSelection = this.forward(selection.fixSelection);
  readonly saveSelectionState = this.forward(selection.saveSelectionState);
  readonly restoreSelectionState = this.forward(selection.restoreSelectionState);
  readonly keepPlace = this.forward(keepPlace);
  readonly saveCommandTarget = this.forward(selection.saveCommandTarget);
  readonly keepingOwnSelections = this.forward(keepingOwnSelections);
  readonly getSelectedText = this.forward(getSelectedText);
  readonly getAllSelectedBlocks = this.forward(getSelectedBlocks);
  readonly selectionToDoc = (options?: { keepComments?: boolean }): DocData =>
    selectionToDoc(this, this.getSelectionDetail(), options);
  readonly selectEntireBlock = this.forward(selection.selectEntireBlock);
  readonly isBlockEntireSelected = isEntireSelected;
  readonly getEntireSelectedBlock = (): HTMLElement | null => this.entireSelectedBlock;
  readonly beginUpdateSelection = this.forward(selection.beginUpdateSelection);
  readonly endUpdateSelection = this.forward(selection.endUpdateSelection);
  readonly isUpdatingSelection = (): boolean => this.updateSelectionCounter > 0;
  readonly getAgentSelector = (): AgentSelector => this.agentSelector;
  readonly isSelectionWritable = (detail?: SelectionDetail): boolean =>
    isSelectionWritable(this, detail ?? this.getSelectionDetail());

  // Input methods
  readonly isComposing = (): boolean => this.compositing;
  readonly composingBlock = (): HTMLElement | null => this.compositionData.block;
  readonly endComposition = this.forward(endComposition);
  readonly finishDroppedComposition = this.forward(finishDroppedComposition);
  readonly lockForComposition = this.forward(compositionLock.lockForComposition);
  readonly unlockComposition = this.forward(compositionLock.unlockComposition);
  readonly isLockedForComposition = (): boolean => this.compositionLockData !== null;
  readonly isApplyingRemoteOpsForComposition = (): boolean => this.applyingRemoteOpsForComposition;

  // Other users
  readonly updateDocumentByRemoteOps = this.forward(updateDocumentByRemoteOps);
  readonly getOnlineUsers = (): readonly OnlineUser[] => this.presence.onlineUsers;
  readonly getOnlineUserColor: Presence["getOnlineUserColor"] = (...args) => this.presence.getOnlineUserColor(...args);
  readonly getFixedUserColor: Presence["getFixedUserColor"] = (...args) => this.presence.getFixedUserColor(...args);
  readonly getRemoteCaretPosesInBlock = (blockId: string): CaretRecord[] =>
    this.presence.remoteCaretPos.getCaretPosesInBlock(blockId);
  readonly broadcastCaretPos = (): void => this.presence.broadcastCaretPos();
  readonly exclusiveBlock = (block: HTMLElement): void => this.presence.exclusiveBlocks.take(block);
  readonly unexclusiveBlock = (block: HTMLElement): void => this.presence.exclusiveBlocks.release(block);
  readonly isBlockExclusive = isBlockExclusive;
  readonly postCustomMessage = (data: unknown): void => void this.doc?.broadcastMessage({ type: "custom", data });
  readonly getUserAvatarUrl = this.forward(queries.getUserAvatarUrl);

  // The editing service
  readonly setOffline = this.forward(connection.setOffline);
  readonly request: OtClient["request"] = (target, options) => this.otClient.request(target, options);
  readonly apiServer = (): string => this.otClient.apiServer();
  readonly editorServer = (): string => this.otClient.editorServer();
  readonly importDocx = this.forward(connection.importDocx);
  readonly recognizeWebPageLink = this.forward(versions.recognizeWebPageLink);
  readonly getVersions = this.forward(versions.getVersions);
  readonly getVersion = (version: number): Promise<DocData> => this.otClient.getVersion(version);
  readonly getLatestVersion = (): Promise<DocData> => this.otClient.getLatestVersion();
  readonly getVersionOps: OtClient["getVersionOps"] = (version, from) => this.otClient.getVersionOps(version, from);
  readonly createVersion = this.forward(versions.createVersion);
  readonly revertVersion = this.forward(versions.revertVersion);
  readonly showVersions = this.forward(versions.showVersions);
  readonly showOps = this.forward(showOps);
  readonly getChanges = this.forward(getAllChanges);
  readonly highlightChanges = this.forward(highlightChanges);

  // Files
  readonly insertMediaFile = this.forward(media.insertMediaFile);
  readonly insertMediaFiles = this.forward(media.insertMediaFiles);
  readonly insertEmptyImage = this.forward(insertEmptyImage);
  readonly insertImage = this.forward(media.insertImage);
  readonly insertAudio = this.forward(media.createMediaInsertion("audio"));
  readonly insertVideo = this.forward(media.createMediaInsertion("video"));
  readonly insertOffice = this.forward(media.createMediaInsertion("office"));
  readonly updateOffice = this.forward(fileEdits.updateOffice);
  readonly setFileDisplayType = this.forward(fileEdits.setFileDisplayType);
  readonly fullscreenPreviewFile = this.forward(fileEdits.fullscreenPreviewOfficeByElement);
  readonly isPreviewEnabled = this.forward(media.isPreviewEnabled);
  readonly noticePlaceholder = (blockId: string): void => noticePlaceholder(this, blockId);
  readonly runUpload = <Result>(work: () => Promise<Result>): Promise<Result> => runningUploads.runUpload(this, work);
  readonly isUploading = this.forward(runningUploads.isUploading);
  readonly waitForUploads = this.forward(runningUploads.waitForUploads);
  readonly keepUploads = this.forward(runningUploads.keepUploads);
  readonly getAccepts = this.forward(uploads.getAccepts);
  readonly verifyUploadFile = this.forward(uploads.verifyUploadFile);
  readonly uploadResource = this.forward(uploads.uploadResource);
  readonly uploadDocThumbnail = this.forward(uploads.uploadDocThumbnail);
  readonly addResources = (names: string[]): Promise<string[]> => this.otClient.getFileUrlsByHashes(names);
  readonly buildResourceUrl = this.forward(resourceUrls.buildResourceUrl);
  readonly resourceNameFromUrl = this.forward(resourceUrls.resourceNameFromUrl);
  readonly getResourceToken = this.forward(resourceUrls.getResourceToken);
  readonly getResourceBasePath = this.forward(resourceUrls.getResourceBasePath);
  readonly waitForResourceToken = (): Promise<void> => this.otClient.waitForConnected();
  readonly addTokenToResources = this.forward(resourceUrls.addTokenToResources);
  readonly getMediaBlockUrl = this.forward(resourceUrls.getMediaBlockUrl);
  readonly getAllImages = this.forward(resourceUrls.getAllImages);
  readonly getDocThumbImage = this.forward(resourceUrls.getDocThumbImage);

  // The pointer
  readonly mousePosition = (): { x: number; y: number } => this.lastPosition;
  readonly isMouseDown = (): boolean => this.mouseDown;
  readonly isDragging = (): boolean => this.dragging;
  readonly getHoverBlock = (): HTMLElement | null => this.hoverBlock;
  readonly getHoverImage = (): HTMLImageElement | null => this.hoverImage;
  readonly getFocusedImage = this.forward(queries.getFocusedImage);
  readonly updateImageResizeTool = this.forward(updateImageResizeTool);
  readonly setImageSelected = this.forward(queries.setImageSelected);

  setDragging(on: boolean): void {
    this.dragging = on;
  }

  // The view
  readonly setThemeMode = this.forward(view.setThemeMode);
  readonly isTypewriterMode = this.forward(view.isTypewriterMode);
  readonly setTypewriterMode = this.forward(view.setTypewriterMode);
  readonly isFocusMode = this.forward(view.isFocusMode);
  readonly setFocusMode = this.forward(view.setFocusMode);
  readonly setBlockIconVisible = this.forward(view.setBlockIconVisible);
  readonly fullscreen = this.forward(view.fullscreen);
  readonly play = this.forward(play);
  readonly updatePlaceholder = this.forward(updatePlaceholder);
  readonly setDocTemplates = this.forward(setDocTemplates);
  readonly adjustTextInputSize = this.forward(adjustAllTextInputSize);
  readonly scheduleCodeHighlightUpdate = this.debounced(() => view.updateCodeHighlightForPerformance(this), 1000);
  readonly scrollToMiddleView = this.forward(scrolling.scrollToMiddleView);
  readonly scrollToBottomView = this.debounced(() => scrolling.followCaret(this), 50);
  readonly keepViewInPlace = this.forward(scrolling.keepViewInPlace);
  readonly enterView = this.forward(scrolling.enterView);
  readonly isCaretOnShow = this.forward(scrolling.isCaretOnShow);
  readonly bringCaretTo = this.forward(scrolling.bringCaretTo);
  readonly animateScrollToBlock = this.forward(scrolling.animateScrollToBlock);
  readonly getCurrentScale = (): number => this.callbacks.onGetCurrentScale?.(this) ?? 1;
  readonly isSetScale = (): boolean => this.callbacks.isSetScale?.(this) ?? false;
  readonly formatDate = this.forward(queries.formatDate);

  // Popups
  readonly showDialog = this.forward(showDialog);
  readonly updateBlockToolsFixedButton = this.forward(updateBlockToolsFixedButton);
  readonly updateTextToolbar = (force = false): void => this.textToolbar.update(this, force);

  closeAutoSuggest(): void {
    if (this.autoSuggest.isVisible()) this.autoSuggest.hide();
  }

  signLinkDialog(open: boolean): void {
    this.linkDialogShow = open;
  }

  setQuickInsertMenuTrigger(settings: Record<string, boolean>): void {
    this.options.quickInsertMenuTrigger = { ...this.options.quickInsertMenuTrigger, ...settings };
  }

  /** Makes an operation of a function whose first parameter is the editor. */
  private forward<Args extends unknown[], Result>(work: (editor: Editor, ...args: Args) => Result) {
    return (...args: Args): Result => work(this, ...args);
  }
}

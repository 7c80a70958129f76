import { isBlockRemoved } from "../../../blocks/blockKinds.ts";
import { getParentContainer } from "../../../blocks/container/navigation.ts";
import { getMenuInsertIndex } from "../../../blocks/TextBlock.ts";
import type { Editor } from "../../../editor/Editor.ts";
import type { WebPageSite } from "../../../editor/EditorOptions.ts";
import { getEditor } from "../../../editor/registry.ts";
import { toError } from "../../../interface/errors.ts";
import { t } from "../../../locale/i18n.ts";
import { RequestError } from "../../../ot/service/request.ts";
import { createElement } from "../../../utils/dom.ts";
import { Icons } from "../../../utils/icons.ts";
import { insertRecognizedLink, recognizeInTime } from "./insertWebpage.ts";

const ANY_PAGE = "normal";
const AT_CARET = -2;
const UNSUPPORTED_STATUS = 415;

/** The allowed site of that type, else the one that stands for any page. */
export function findWebPageSite(editor: Editor, type: unknown = ANY_PAGE): WebPageSite {
  const site = editor.options.allowedWebPages.find((allowed) => allowed.type === type);
  return (
    site ?? {
      name: t("webpage.other"),
      type: ANY_PAGE,
      helpLink: "",
      helpHtml: t("webpage.otherHelp"),
      icon: Icons.webIcon,
    }
  );
}

function createHelp(editor: Editor, site: WebPageSite): HTMLElement | undefined {
  // The markup is the host's, or the catalogue's.
  if (site.helpHtml)
    return Object.assign(createElement("div", ["dialog-webpage-help-container"]), { innerHTML: site.helpHtml });
  if (!site.helpLink) return undefined;
  const link = createElement("a", ["dialog-webpage-help"], null, t("webpage.howToGetLinks"));
  link.addEventListener("click", (event) => {
    if (!editor.callbacks.onClickWebPageHelp) return;
    event.preventDefault();
    editor.callbacks.onClickWebPageHelp(editor, site);
  });
  return Object.assign(link, { href: site.helpLink, target: "_blank", rel: "noopener" });
}

/** Answers the id of the text that says why nothing was inserted, if so. */
async function handleInsertWebPage(editor: Editor, block: HTMLElement, typed: string, site: WebPageSite) {
  if (!typed) return "webpage.errorEnterUrl";
  const address = /^(https?:)?\/\//i.test(typed) ? typed : `//${typed}`;
  const hasOtherScheme = address !== typed && /^[a-z][\w+.-]*:\/\//i.test(typed);
  const isValid =
    !hasOtherScheme && URL.canParse(address.replace(/^\/\//, "http://")) && !/^[^/]*\/\/[^/]*\s/.test(address);
  if (!isValid) return "webpage.unsupportedUrl";

  const link = await recognizeInTime(editor, address).catch((error: unknown) => {
    console.warn(`failed to recognize a link: ${toError(error).message}`);
    const isRefused = error instanceof RequestError && error.status === UNSUPPORTED_STATUS;
    return isRefused && site.type !== ANY_PAGE ? null : { url: address };
  });
  if (!link) return "webpage.unsupportedUrl";
  if (isBlockRemoved(block)) insertRecognizedLink(editor, null, AT_CARET, link);
  else insertRecognizedLink(editor, getParentContainer(block), getMenuInsertIndex(block), link);
  return undefined;
}

/** Asks for an address and inserts what it names below the block. */
export function handleShowInsertWebPageDialog(block: HTMLElement, site: WebPageSite): void {
  const editor = getEditor(block);
  const field = {
    id: "webPageUrl",
    inputPlaceholder: t("webpage.inputPlaceholder"),
    inputDescription: t("webpage.enterUrl"),
    required: true,
    secondaryText: createHelp(editor, site),
    secondaryTextOnTop: site.type === ANY_PAGE,
  };
  editor.showDialog({
    type: "input",
    title: t("webpage.dialogTitle", { name: site.name }),
    inputList: [field],
    autoFocus: true,
    showCloseButton: true,
    containerClasses: ["webpage", `webpage-${site.type}`],
    data: block,
    async onOK(_block, [input]) {
      const problem = await handleInsertWebPage(editor, block, input?.value.trim() ?? "", site);
      return problem ? { inputOptions: field, error: new Error(t(problem)) } : true;
    },
  });
}

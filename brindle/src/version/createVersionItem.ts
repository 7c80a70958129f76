import type { Editor } from "../editor/Editor.ts";
import { t } from "../locale/i18n.ts";
import type { VersionRecord, VersionUser } from "../ot/service/records.ts";
import { createElement } from "../utils/dom.ts";

const ITEM = "dialog-version-list-item";

function getDateText({ version, created = version }: VersionRecord): string {
  const date = new Date(created);
  return version === -1 ? t("version.latest") : `${date.toLocaleDateString()} ${date.toLocaleTimeString()}`;
}

function getAuthors({ authors = [], createdBy }: VersionRecord, useCreatedBy: boolean): VersionUser[] {
  const named = authors.filter((author) => author.userId);
  return createdBy && (useCreatedBy || named.length === 0) ? [createdBy] : named;
}

/** One entry of the list. `all` is searched for the version that it was reverted from. */
export function createVersionItem(
  editor: Editor,
  record: VersionRecord,
  all: readonly VersionRecord[],
  useCreatedBy = false,
): HTMLElement {
  const item = Object.assign(createElement("div", [ITEM]), { role: "option", tabIndex: -1 });
  const title = createElement("div", [`${ITEM}-title`], item);
  createElement("div", [`${ITEM}-date`], title, getDateText(record));
  if (record === all[0]) createElement("div", [`${ITEM}-now-ver`], title, t("version.latest"));

  const restored = record.source?.restore;
  if (restored !== undefined) {
    const source = all.find(({ version }) => String(version) === String(restored));
    const from = source ? getDateText(source) : t("version.unknown");
    const note = createElement("div", ["dialog-version-item-from-container"], item);
    createElement("div", ["dialog-version-item-from-main"], note, t("version.restoreFrom", { from }));
    createElement("div", ["dialog-version-item-from-info"], note, t("version.restoreInfo"));
  }

  const list = createElement("ul", [`${ITEM}-authors`], item);
  for (const { userId, displayName } of getAuthors(record, useCreatedBy)) {
    const author = createElement("li", [`${ITEM}-author`], list);
    createElement("span", [`${ITEM}-mark-author`], author).style.background = editor.getFixedUserColor(userId, "flag");
    createElement("span", [`${ITEM}-author-name`], author, displayName);
  }
  return item;
}

import { type ApiError, CODE } from "../http/ApiError.ts";

const en = {
  language: "en",
  account: "Email or mobile number",
  password: "Password",
  signIn: "Log in",
  signInHint: "This server is not connected to outside accounts. Log in with your Orvella account.",
  signedIn: "You are logged in. You can close this window.",
  wrongPassword: "The account or password is wrong.",
  userIdTaken: "This account already exists.",
  invalidUserId: "The account must be an email address or a mobile number.",
  tooOften: "Too many attempts. Try again in a few minutes.",
  expired: "This page has expired. Please open it again.",
  missing: "There is nothing here any more.",
  noRight: "You have no permission for this.",
  notOffered: "This server does not offer this page.",
  forgottenPassword:
    "This server sends no mail, so it can't reset a password. Devices that are still logged in keep all your notes.",
  terms: "This server has no terms of its own. Whoever runs it decides who may use it and for what.",
  privacy:
    "Your account and your notes are stored on the computer that runs this server. The server passes nothing on to anybody else.",
  privateServer:
    "A private server is an Orvella server that you or your organisation run. Enter its address in the login form to keep your notes there.",
  helpTitle: "About Orvella",
  help: [
    "Orvella keeps notes in knowledge bases: a personal one, and those that you share with a team. Several people can write in one note at the same time.",
    "Your notes are stored on your device first, so you can read and write without a network. They are synchronised as soon as the server can be reached.",
    "To work on several devices or with other people, log in everywhere at the same server: choose Private Server on the login page and enter its address.",
    "On Windows and Linux, if the window has no menu bar, F10 opens the menu.",
  ],
  shortcutsTitle: "Keyboard shortcuts",
  shortcuts: [
    "On a Mac, press Command in place of Ctrl.",
    "Notes: Ctrl+E switches between reading and editing, Ctrl+W closes the tab, Ctrl+F finds, Ctrl+H replaces, Esc shows the note alone.",
    "Text: Ctrl+B bold, Ctrl+I italic, Ctrl+U underline, Ctrl+D strikethrough, Ctrl+K link, Ctrl+Shift+V paste as plain text.",
    "Blocks: Ctrl+1 to Ctrl+8 headings, Ctrl+Shift+L bulleted list, Ctrl+Shift+U numbered list, Ctrl+Alt+T to-do, Tab and Shift+Tab indent, Alt+↑ and Alt+↓ move the block.",
    "At the start of a line: # and a blank makes a heading, - a list, 1. a numbered list, > a quote. / inserts anything.",
  ],
  feedbackTitle: "Send feedback",
  feedback: [
    "This server passes nothing on, so please write to whoever gave you Orvella or runs your server.",
    "Say what you did, what you expected and what happened instead. If something failed, add the file logs/main.log from Orvella's data folder. It holds no notes and no passwords.",
  ],
  sharedNote: "Shared note",
  linkPassword: "Password of the link",
  open: "Open",
  encrypted: "This note is encrypted and can't be shown here.",
  inTrash: "This note is in the trash.",
  recover: "Recover",
  deleteForGood: "Delete permanently",
  confirmDelete: "Delete permanently? This can't be undone.",
  cancel: "Cancel",
  recovered: "The note has been recovered.",
  deleted: "The note has been deleted permanently.",
  deletedAttachments: "Deleted attachments",
  noDeletedAttachments: "There are no deleted attachments.",
};

export type PageTexts = typeof en;

const simplified: PageTexts = {
  language: "zh-CN",
  account: "邮箱或手机号",
  password: "密码",
  signIn: "登录",
  signInHint: "此服务器未连接第三方账号，请使用 Orvella 账号登录。",
  signedIn: "登录成功，可以关闭此窗口。",
  wrongPassword: "账号或密码错误。",
  userIdTaken: "该账号已存在。",
  invalidUserId: "账号必须是邮箱地址或手机号。",
  tooOften: "尝试次数过多，请几分钟后再试。",
  expired: "页面已过期，请重新打开。",
  missing: "内容已不存在。",
  noRight: "你没有权限执行此操作。",
  notOffered: "此服务器不提供该页面。",
  forgottenPassword: "此服务器不发送邮件，因此无法重置密码。仍处于登录状态的设备会保留你的全部笔记。",
  terms: "此服务器没有单独的服务条款，使用范围由服务器的运营者决定。",
  privacy: "你的账号和笔记保存在运行此服务器的计算机上，服务器不会向任何第三方传送数据。",
  privateServer: "私有服务器是由你或你的组织运行的 Orvella 服务器。在登录界面输入它的地址，即可将笔记保存在那里。",
  helpTitle: "关于 Orvella",
  help: [
    "Orvella 将笔记保存在知识库中：一个属于你个人，其余的与团队共享。多人可以同时编辑同一篇笔记。",
    "笔记首先保存在你的设备上，没有网络也能阅读和编辑；连上服务器后会自动同步。",
    "要在多台设备上使用或与他人协作，请登录同一台服务器：在登录界面选择私有服务器并输入它的地址。",
    "在 Windows 和 Linux 上，如果窗口没有菜单栏，按 F10 可打开菜单。",
  ],
  shortcutsTitle: "键盘快捷键",
  shortcuts: [
    "在 Mac 上请用 Command 代替 Ctrl。",
    "笔记：Ctrl+E 切换阅读和编辑，Ctrl+W 关闭标签页，Ctrl+F 查找，Ctrl+H 替换，Esc 仅显示笔记。",
    "文字：Ctrl+B 加粗，Ctrl+I 斜体，Ctrl+U 下划线，Ctrl+D 删除线，Ctrl+K 链接，Ctrl+Shift+V 粘贴纯文本。",
    "段落：Ctrl+1 至 Ctrl+8 标题，Ctrl+Shift+L 无序列表，Ctrl+Shift+U 有序列表，Ctrl+Alt+T 待办事项，Tab 和 Shift+Tab 缩进，Alt+↑ 和 Alt+↓ 移动段落。",
    "在行首：# 加空格生成标题，- 生成列表，1. 生成有序列表，> 生成引用。输入 / 可插入内容。",
  ],
  feedbackTitle: "提交反馈",
  feedback: [
    "此服务器不会向外传送任何内容，请联系向你提供 Orvella 的人或服务器的运营者。",
    "请说明你的操作、预期的结果和实际的结果。如果出现错误，请附上 Orvella 数据文件夹中的 logs/main.log，其中不含笔记和密码。",
  ],
  sharedNote: "分享的笔记",
  linkPassword: "链接密码",
  open: "打开",
  encrypted: "这篇笔记已加密，无法在此显示。",
  inTrash: "这篇笔记在回收站中。",
  recover: "恢复",
  deleteForGood: "彻底删除",
  confirmDelete: "确定彻底删除吗？此操作无法撤销。",
  cancel: "取消",
  recovered: "笔记已恢复。",
  deleted: "笔记已彻底删除。",
  deletedAttachments: "已删除的附件",
  noDeletedAttachments: "没有已删除的附件。",
};

const traditional: PageTexts = {
  language: "zh-TW",
  account: "電子郵件或手機號碼",
  password: "密碼",
  signIn: "登入",
  signInHint: "此伺服器未連結第三方帳號，請使用 Orvella 帳號登入。",
  signedIn: "登入成功，可以關閉此視窗。",
  wrongPassword: "帳號或密碼錯誤。",
  userIdTaken: "該帳號已存在。",
  invalidUserId: "帳號必須是電子郵件地址或手機號碼。",
  tooOften: "嘗試次數過多，請幾分鐘後再試。",
  expired: "頁面已過期，請重新開啟。",
  missing: "內容已不存在。",
  noRight: "你沒有權限執行此操作。",
  notOffered: "此伺服器不提供該頁面。",
  forgottenPassword: "此伺服器不寄送郵件，因此無法重設密碼。仍處於登入狀態的裝置會保留你的所有筆記。",
  terms: "此伺服器沒有另訂服務條款，使用範圍由伺服器的營運者決定。",
  privacy: "你的帳號和筆記儲存在執行此伺服器的電腦上，伺服器不會將資料傳送給任何第三方。",
  privateServer: "私有伺服器是由你或你的組織執行的 Orvella 伺服器。在登入畫面輸入它的位址，即可將筆記儲存在那裡。",
  helpTitle: "關於 Orvella",
  help: [
    "Orvella 將筆記儲存在知識庫中：一個屬於你個人，其餘的與團隊共用。多人可以同時編輯同一篇筆記。",
    "筆記會先儲存在你的裝置上，沒有網路也能閱讀和編輯；連上伺服器後會自動同步。",
    "要在多部裝置上使用或與他人協作，請登入同一部伺服器：在登入畫面選擇私有伺服器並輸入它的位址。",
    "在 Windows 和 Linux 上，如果視窗沒有選單列，按 F10 可開啟選單。",
  ],
  shortcutsTitle: "鍵盤快速鍵",
  shortcuts: [
    "在 Mac 上請用 Command 代替 Ctrl。",
    "筆記：Ctrl+E 切換閱讀和編輯，Ctrl+W 關閉分頁，Ctrl+F 尋找，Ctrl+H 取代，Esc 僅顯示筆記。",
    "文字：Ctrl+B 粗體，Ctrl+I 斜體，Ctrl+U 底線，Ctrl+D 刪除線，Ctrl+K 連結，Ctrl+Shift+V 貼上純文字。",
    "段落：Ctrl+1 至 Ctrl+8 標題，Ctrl+Shift+L 項目清單，Ctrl+Shift+U 編號清單，Ctrl+Alt+T 待辦事項，Tab 和 Shift+Tab 縮排，Alt+↑ 和 Alt+↓ 移動段落。",
    "在行首：# 加空格產生標題，- 產生清單，1. 產生編號清單，> 產生引用。輸入 / 可插入內容。",
  ],
  feedbackTitle: "提交意見",
  feedback: [
    "此伺服器不會向外傳送任何內容，請聯絡提供 Orvella 給你的人或伺服器的營運者。",
    "請說明你的操作、預期的結果和實際的結果。如果發生錯誤，請附上 Orvella 資料夾中的 logs/main.log，其中不含筆記和密碼。",
  ],
  sharedNote: "分享的筆記",
  linkPassword: "連結密碼",
  open: "開啟",
  encrypted: "這篇筆記已加密，無法在此顯示。",
  inTrash: "這篇筆記在垃圾桶中。",
  recover: "還原",
  deleteForGood: "永久刪除",
  confirmDelete: "確定要永久刪除嗎？此操作無法復原。",
  cancel: "取消",
  recovered: "筆記已還原。",
  deleted: "筆記已永久刪除。",
  deletedAttachments: "已刪除的附件",
  noDeletedAttachments: "沒有已刪除的附件。",
};

/** @param language a language tag, or a list of them with the preferred one first. */
export function pageTexts(language: string): PageTexts {
  if (/^(?:tw|zh[-_](?:tw|hk|mo|hant))/i.test(language)) return traditional;
  return /^(?:zh|cn)/i.test(language) ? simplified : en;
}

/** A refusal in words for a person, where we have some for its code. */
export function explainRefusal(texts: PageTexts, { code, message }: ApiError): string {
  const known: Record<number, string> = {
    [CODE.wrongPassword]: texts.wrongPassword,
    [CODE.userIdTaken]: texts.userIdTaken,
    [CODE.tooOften]: texts.tooOften,
    [CODE.tokenExpired]: texts.expired,
    [CODE.missing]: texts.missing,
    [CODE.noRight]: texts.noRight,
  };
  return known[code] ?? message;
}

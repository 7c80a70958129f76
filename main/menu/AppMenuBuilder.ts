import type { MainContext } from "../start/MainContext.ts";
import type { MenuItem, MenuRole, ShellWindow } from "../shell/Shell.ts";
import { quitWhenSaved } from "../windows/endPages.ts";
import { openWebSite } from "./outsideLinks.ts";
import type { TextKey } from "./Translator.ts";

const separator: MenuItem = { type: "separator" };

/** The application menu, in the language of the moment at which it is built. */
export class AppMenuBuilder {
  constructor(
    private readonly context: MainContext,
    private readonly mainWindow: ShellWindow,
    /** Nothing may act on what is behind the lock screen, and the developer tools would get round it. */
    private readonly locked: boolean,
    private readonly showMainWindow: () => void,
  ) {}

  buildMenu(): void {
    const isMac = process.platform === "darwin";
    this.context.shell.setApplicationMenu(isMac ? this.buildDarwinTemplate() : this.buildNormalTemplate());
  }

  private buildNormalTemplate(): MenuItem[] {
    const devTools = { ...this.standard("menu.toggleDevTools", "toggleDevTools", "Ctrl+F12"), enabled: !this.locked };
    return [
      this.menu("menu.file", [this.quit()]),
      this.menu("menu.edit", this.editItems("Ctrl")),
      this.menu("menu.view", [
        ...this.viewItems(devTools, "Ctrl+Alt"),
        separator,
        this.toMainWindow("menu.preferences", "Ctrl+,"),
      ]),
      this.menu("menu.window", this.windowItems()),
      this.menu("menu.help", [this.learnMore(), separator, this.toMainWindow("menu.about")]),
    ];
  }

  private buildDarwinTemplate(): MenuItem[] {
    const devTools = { ...this.standard("menu.toggleDevTools", "toggleDevTools"), visible: !this.locked };
    return [
      this.menu("app.name", [
        this.toMainWindow("menu.about"),
        this.toMainWindow("menu.preferences", "Command+,"),
        separator,
        this.standard("menu.services", "services"),
        separator,
        this.standard("menu.hide", "hide", "Command+H"),
        this.standard("menu.hideOthers", "hideOthers", "Command+Shift+H"),
        this.standard("menu.showAll", "unhide"),
        separator,
        this.quit("Command+Q"),
      ]),
      this.menu("menu.edit", [
        ...this.editItems("Command"),
        this.standard("menu.pasteText", "pasteAndMatchStyle", "Command+Shift+V"),
        this.standard("menu.selectAll", "selectAll", "Command+A"),
      ]),
      this.menu("menu.view", this.viewItems(devTools, "Ctrl")),
      this.menu("menu.window", [
        ...this.windowItems("Command+M"),
        separator,
        this.standard("menu.bringAllToFront", "front"),
      ]),
      this.menu("menu.help", [this.learnMore()]),
    ];
  }

  private editItems(modifier: string): MenuItem[] {
    return [
      this.standard("menu.undo", "undo", `${modifier}+Z`),
      this.standard("menu.redo", "redo", `Shift+${modifier}+Z`),
      separator,
      this.standard("menu.cut", "cut", `${modifier}+X`),
      this.standard("menu.copy", "copy", `${modifier}+C`),
      this.standard("menu.paste", "paste", `${modifier}+V`),
    ];
  }

  private viewItems(devTools: MenuItem, layoutModifiers: string): MenuItem[] {
    const layouts = ["menu.viewEditorOnly", "menu.viewEditorAndNotes", "menu.viewAll"] as const;
    return [
      this.standard("menu.reload", "reload"),
      devTools,
      separator,
      this.standard("menu.resetZoom", "resetZoom"),
      this.standard("menu.zoomIn", "zoomIn", "CmdOrCtrl+="),
      this.standard("menu.zoomOut", "zoomOut"),
      separator,
      this.standard("menu.toggleFullscreen", "togglefullscreen"),
      ...layouts.map((id, index) => ({
        ...this.item(id, (focused) => focused?.sendEvent("menuItemClicked", [id]), `${layoutModifiers}+${index + 1}`),
        enabled: !this.locked,
      })),
    ];
  }

  private windowItems(minimizeKeys?: string): MenuItem[] {
    return [this.standard("menu.minimize", "minimize", minimizeKeys), this.standard("menu.close", "close")];
  }

  private quit(accelerator?: string): MenuItem {
    return this.item("menu.quit", () => void quitWhenSaved(this.context), accelerator);
  }

  private learnMore(): MenuItem {
    return this.item("menu.learnMore", () => openWebSite(this.context));
  }

  private toMainWindow(id: TextKey, accelerator?: string): MenuItem {
    const click: MenuItem["click"] = (focused) => {
      if (focused !== this.mainWindow) this.showMainWindow();
      this.mainWindow.sendEvent("menuItemClicked", [id]);
    };
    return { ...this.item(id, click, accelerator), enabled: !this.locked };
  }

  private item(key: TextKey, click: MenuItem["click"], accelerator?: string): MenuItem {
    return { label: this.context.translator.text(key), click, accelerator };
  }

  private standard(key: TextKey, role: MenuRole, accelerator?: string): MenuItem {
    return { label: this.context.translator.text(key), role, accelerator };
  }

  private menu(key: TextKey, submenu: MenuItem[]): MenuItem {
    return { label: this.context.translator.text(key), submenu };
  }
}

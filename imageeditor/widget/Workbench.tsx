import {
  Crop,
  Eraser,
  FlipHorizontal2,
  Hand,
  History,
  Pencil,
  Redo2,
  RefreshCcw,
  RotateCw,
  Scaling,
  Shapes,
  SlidersHorizontal,
  Star,
  Trash2,
  Type,
  Undo2,
  VenetianMask,
  ZoomIn,
  ZoomOut,
} from "lucide-react";
import { observer } from "mobx-react-lite";
import { useEffect } from "react";
import { commandKeyOf } from "../../base/index.ts";
import { localize } from "../ImageEditorLabels.ts";
import { type EditSession, type MenuName, MENUS } from "../model/EditSession.ts";
import { ToolButton } from "./controls.tsx";
import { FilterMenu } from "./FilterMenu.tsx";
import { DrawMenu, IconMenu, MaskMenu, ShapeMenu, TextMenu } from "./objectMenus.tsx";
import type { Painter } from "./Painter.ts";
import { CropMenu, FlipMenu, HistoryMenu, type MenuProps, ResizeMenu, RotateMenu } from "./pictureMenus.tsx";
import { Stage } from "./Stage.tsx";
import type { WidgetOptions } from "./widgetOptions.ts";

const MENU_VIEWS = {
  resize: { label: "Resize", Icon: Scaling, Menu: ResizeMenu },
  crop: { label: "Crop", Icon: Crop, Menu: CropMenu },
  flip: { label: "Flip", Icon: FlipHorizontal2, Menu: FlipMenu },
  rotate: { label: "Rotate", Icon: RotateCw, Menu: RotateMenu },
  draw: { label: "Draw", Icon: Pencil, Menu: DrawMenu },
  shape: { label: "Shape", Icon: Shapes, Menu: ShapeMenu },
  icon: { label: "Icon", Icon: Star, Menu: IconMenu },
  text: { label: "Text", Icon: Type, Menu: TextMenu },
  mask: { label: "Mask", Icon: VenetianMask, Menu: MaskMenu },
  filter: { label: "Filter", Icon: SlidersHorizontal, Menu: FilterMenu },
  history: { label: "History", Icon: History, Menu: HistoryMenu },
};

function handleKey(session: EditSession, event: KeyboardEvent): void {
  // A field keeps its keys, and a dialog keeps them from the picture behind it.
  const isTaken = event.target instanceof Element && event.target.closest("textarea, [type=number], [type=color]");
  if (isTaken || document.querySelector("dialog:modal")) return;
  const key = commandKeyOf(event);
  const isCommand = (event.ctrlKey || event.metaKey) && !event.getModifierState("AltGraph");
  if (isCommand && key === "z" && !event.shiftKey) session.undo();
  else if (isCommand && (key === "z" || key === "y")) session.redo();
  else if (key === "Delete" || key === "Backspace") session.deleteSelected();
  else if (key === "Enter" && session.cropBox && event.target === document.body) session.applyCrop();
  else if (key === "Escape" && session.selected) session.select(undefined);
  else if (key === "Escape") session.openMenu(null);
  else return;
  event.preventDefault();
}

const MenuButton = observer(function MenuButton({ session, name }: MenuProps & { name: MenuName }) {
  const { label, Icon } = MENU_VIEWS[name];
  const isOpen = session.menu === name;
  const toggle = () => session.openMenu(isOpen ? null : name);
  return <ToolButton iconOnly label={label} icon={<Icon />} pressed={isOpen} onClick={toggle} />;
});

const CommandBar = observer(function CommandBar({ session }: MenuProps) {
  const { viewport, history } = session;
  const command = (label: string, Icon: typeof Hand, enabled: boolean, run: () => void) => (
    <ToolButton iconOnly label={label} icon={<Icon />} disabled={!enabled} onClick={run} />
  );
  return (
    <div className="command-bar">
      {command("ZoomOut", ZoomOut, viewport.canZoomOut, () => viewport.zoom(-1))}
      <output aria-label={localize("ZoomLevel")}>{Math.round(viewport.scale * 100)}%</output>
      {command("ZoomIn", ZoomIn, viewport.canZoomIn, () => viewport.zoom(1))}
      <ToolButton
        iconOnly
        label="Hand"
        icon={<Hand />}
        pressed={session.isHandOn}
        onClick={() => session.toggleHand()}
      />
      <hr />
      <MenuButton session={session} name="history" />
      {command("Undo", Undo2, history.canUndo, () => session.undo())}
      {command("Redo", Redo2, history.canRedo, () => session.redo())}
      {command("Reset", RefreshCcw, history.isChanged, () => session.reset())}
      <hr />
      {command("Delete", Eraser, session.selected !== undefined, () => session.deleteSelected())}
      {command("DeleteAll", Trash2, session.picture.objects.length > 0, () => session.deleteAll())}
    </div>
  );
});

interface WorkbenchProps extends MenuProps, WidgetOptions {
  painter: Painter;
}

/** The picture with its bars. The open menu has a column of its own, so that opening one moves and hides nothing. */
export const Workbench = observer(function Workbench({ session, painter, includeUI, selectionStyle }: WorkbenchProps) {
  const { loadImage, menu = MENUS, menuBarPosition = "right" } = includeUI;
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => handleKey(session, event);
    document.addEventListener("keydown", onKeyDown);
    return () => document.removeEventListener("keydown", onKeyDown);
  }, [session]);

  const view = session.menu && MENU_VIEWS[session.menu];
  return (
    <div className={`image-editor menus-${menuBarPosition}`}>
      <CommandBar session={session} />
      <Stage session={session} painter={painter} selectionStyle={selectionStyle} name={loadImage.name} />
      {view && (
        <section className="submenu" aria-label={localize(view.label)}>
          <h2>{localize(view.label)}</h2>
          <view.Menu session={session} painter={painter} />
        </section>
      )}
      <div className="menu-bar">
        {menu.map((name) => (
          <MenuButton key={name} session={session} name={name} />
        ))}
      </div>
    </div>
  );
});

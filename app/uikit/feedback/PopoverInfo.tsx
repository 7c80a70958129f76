import Paper from "@mui/material/Paper";
import Popper, { type PopperPlacementType } from "@mui/material/Popper";
import { styled } from "@mui/material/styles";
import {
  type FocusEvent,
  type KeyboardEvent,
  type ReactNode,
  type Ref,
  type SyntheticEvent,
  useCallback,
  useEffect,
  useImperativeHandle,
  useRef,
  useState,
} from "react";
import { classNames } from "../classNames.ts";
import { floatingShadow } from "../theme/componentOverrides.ts";

/** The time that the pointer has for its way from the trigger to the popover. */
const CLOSE_DELAY_MS = 300;

/** Where neither side of the trigger has room, as on a phone, the popover lies over it. */
const KEEP_IN_WINDOW = [{ name: "preventOverflow", options: { altAxis: true } }];

const Layer = styled(Popper)(({ theme }) => ({ zIndex: theme.zIndex.tooltip }));
const Card = styled(Paper)(({ theme }) => ({
  borderRadius: 10,
  color: theme.color.baseText,
  boxShadow: floatingShadow,
}));

export interface PopoverInfoHandle {
  hide(): void;
}

interface PopoverInfoProps {
  ref?: Ref<PopoverInfoHandle>;
  /** The trigger. An element of the class "popover-anchor" around or in it is what the popover stands at. */
  children: ReactNode;
  detailContent: ReactNode;
  placement?: PopperPlacementType;
  /** Before it opens, in ms. */
  delay?: number;
  className?: string;
  openedClassName?: string;
  paperClassName?: string;
}

/** Shows details while the pointer, or the keyboard's focus, is on the trigger or on the details. It takes no focus. */
export function PopoverInfo({
  ref,
  children,
  detailContent,
  placement = "bottom-start",
  delay = 0,
  ...classes
}: PopoverInfoProps) {
  const [anchor, setAnchor] = useState<Element | null>(null);
  const card = useRef<HTMLDivElement>(null);
  /** The opening or closing that is pending. */
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  const schedule = useCallback((next: Element | null, delayMs: number) => {
    clearTimeout(timer.current);
    timer.current = setTimeout(() => {
      timer.current = undefined;
      setAnchor(next?.isConnected ? next : null);
    }, delayMs);
  }, []);
  useImperativeHandle(ref, () => ({ hide: () => schedule(null, 0) }), [schedule]);

  const enter = ({ currentTarget: trigger }: SyntheticEvent) =>
    schedule(trigger.closest(".popover-anchor") ?? trigger.querySelector(".popover-anchor") ?? trigger, delay);
  const leave = () => schedule(null, anchor ? CLOSE_DELAY_MS : 0);
  /** A click in the details takes the focus from the trigger, and must not close them. */
  const leaveWithFocus = ({ currentTarget: trigger, relatedTarget: next }: FocusEvent) => {
    if (next && !trigger.contains(next) && !card.current?.contains(next)) leave();
  };

  // No "mouseleave" comes when the element under the pointer is replaced, as an icon is by a spinner.
  useEffect(() => {
    if (!anchor) return undefined;
    const closeIfAway = ({ target }: MouseEvent) => {
      if (!(target instanceof Node) || anchor.contains(target) || card.current?.contains(target)) return;
      if (timer.current === undefined) schedule(null, CLOSE_DELAY_MS);
    };
    document.addEventListener("mousemove", closeIfAway);
    return () => document.removeEventListener("mousemove", closeIfAway);
  }, [anchor, schedule]);

  /** The details are drawn at the page's end, but Tab finds their buttons behind the trigger. */
  const handleKey = (event: KeyboardEvent) => {
    if (!(anchor instanceof HTMLElement)) return;
    const buttons = card.current?.querySelectorAll("button") ?? [];
    const isInside = card.current?.contains(event.target as Node);
    if (event.key === "Escape") {
      event.preventDefault();
      if (isInside) anchor.focus();
      schedule(null, 0);
    }
    if (event.key !== "Tab" || buttons.length === 0) return;
    const isAtEnd = event.target === (event.shiftKey ? buttons[0] : [...buttons].at(-1));
    if (!isInside && !event.shiftKey) buttons[0]?.focus();
    else if (isInside && isAtEnd) anchor.focus();
    else return;
    // Forwards, the browser goes on from the trigger.
    if (!isInside || event.shiftKey) event.preventDefault();
  };

  // The popover's events bubble here too, although it is drawn elsewhere in the page.
  return (
    <div
      role="presentation"
      className={classNames(classes.className, anchor && classes.openedClassName)}
      onMouseEnter={enter}
      // After a tap the browser takes the pointer back to where the mouse rests, and reports that it left.
      onPointerLeave={({ pointerType }) => pointerType === "mouse" && leave()}
      onFocus={(event) => event.target.matches(":focus-visible") && enter(event)}
      onBlur={leaveWithFocus}
      onKeyDown={handleKey}
    >
      {children}
      <Layer
        open={anchor !== null}
        anchorEl={anchor}
        placement={placement}
        modifiers={KEEP_IN_WINDOW}
        role="presentation"
      >
        <Card ref={card} className={classes.paperClassName}>
          {detailContent}
        </Card>
      </Layer>
    </div>
  );
}

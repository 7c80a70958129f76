import { Check, CircleAlert, CircleX } from "lucide-react";
import { SnackbarProvider } from "notistack";
import { createContext, type ReactNode, useContext, useEffect, useRef, useState } from "react";
import { classNames } from "../classNames.ts";
import { snackbarBus, type SnackbarOptions } from "./bus.ts";
import "./notices.css";

const typeClasses = { toast: "toast", tips: "tip" };
const queueClasses = { containerRoot: "containerRoot" };

const boxed = (icon: ReactNode) => <span className="iconContainer">{icon}</span>;
const exclamation = boxed(<CircleAlert className="errorIcon" size={18} />);
const cross = boxed(<CircleX className="errorIcon" size={18} />);
const check = boxed(<Check className="successIcon" size={18} />);

const LatestType = createContext<SnackbarOptions["type"]>(undefined);

/** The queue gives a notice its icon once and for all, so this one changes by itself. */
function ErrorIcon() {
  return useContext(LatestType) === "tips" ? exclamation : cross;
}

const icons = { success: check, warning: exclamation, error: <ErrorIcon />, info: null };

/** Shows what `showSnackbar` and `toast` send. Mounted once per page. */
export function SnackbarHost() {
  const queue = useRef<SnackbarProvider>(null);
  const [latestType, setLatestType] = useState<SnackbarOptions["type"]>();

  useEffect(
    () =>
      snackbarBus.on("showSnackbar", (content, { type, className, ...options }, onQueued) => {
        if (!queue.current) return;
        // A dialog hides those that were there before it from screen readers, and this one may join them.
        for (const notices of document.querySelectorAll(".containerRoot")) notices.ariaHidden = null;
        const classes = classNames("orvella-notice", options.variant, type && typeClasses[type], className);
        onQueued(queue.current.enqueueSnackbar(content, { ...options, className: classes }));
        setLatestType(type);
      }),
    [],
  );
  useEffect(() => snackbarBus.on("closeSnackbar", (key) => queue.current?.closeSnackbar(key)), []);

  return (
    <LatestType value={latestType}>
      <SnackbarProvider
        ref={queue}
        domRoot={document.body}
        maxSnack={3}
        preventDuplicate
        classes={queueClasses}
        iconVariant={icons}
      />
    </LatestType>
  );
}

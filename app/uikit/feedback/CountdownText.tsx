import { useEffect, useEffectEvent, useState } from "react";
import type { MessageId } from "../../texts/AppMessages.ts";
import { useText } from "../../texts/useText.ts";

interface CountdownTextProps {
  messageId: MessageId;
  /** The message's placeholder that takes the seconds left. */
  variantName: string;
  totalSeconds: number;
  onEnd?: () => void;
  className?: string;
}

/** A message that counts down to 0, once a second. */
export function CountdownText({ messageId, variantName, totalSeconds, onEnd, className }: CountdownTextProps) {
  const text = useText();
  const [seconds, setSeconds] = useState(totalSeconds);
  const end = useEffectEvent(() => onEnd?.());

  useEffect(() => {
    // Counted against the clock: timers of a hidden window fire late.
    const endsAt = Date.now() + totalSeconds * 1000;
    const timer = setInterval(() => {
      const left = Math.max(0, Math.round((endsAt - Date.now()) / 1000));
      setSeconds(left);
      if (left > 0) return;
      clearInterval(timer);
      end();
    }, 1000);
    return () => clearInterval(timer);
  }, [totalSeconds]);

  return <span className={className}>{text(messageId, { [variantName]: seconds })}</span>;
}

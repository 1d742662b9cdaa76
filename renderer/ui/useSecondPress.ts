import { type PointerEvent, useEffect, useState } from "react";

/** For how long a second press agrees to the first. */
const ARMED_MS = 3000;

/** For a button that acts at the second press. While it is armed it says "Confirm?". */
export function useSecondPress(onAgree: () => void) {
  const [isArmed, setIsArmed] = useState(false);
  const disarm = () => setIsArmed(false);
  useEffect(() => {
    if (!isArmed) return;
    const timer = setTimeout(setIsArmed, ARMED_MS, false);
    return () => clearTimeout(timer);
  }, [isArmed]);

  return {
    isArmed,
    handlers: {
      onClick() {
        setIsArmed(!isArmed);
        if (isArmed) onAgree();
      },
      // A finger leaves with each press.
      onPointerLeave: ({ pointerType }: PointerEvent) => pointerType !== "touch" && disarm(),
      onBlur: disarm,
    },
  };
}

import { useEffect, useEffectEvent } from "react";
import { keyReader, type Wish } from "./show-state.ts";

/** Takes every key of the window for the show, so that none edits the deck behind it. `other` gets the rest. */
export function useShowKeys(onWish: (wish: Wish) => void, other?: (key: string) => void): void {
  const heard = useEffectEvent((wish: Wish | undefined, key: string) =>
    wish ? onWish(wish) : other?.(key.toLowerCase()),
  );
  useEffect(() => {
    const wishOf = keyReader();
    const press = (event: KeyboardEvent) => {
      const isOnButton =
        (event.target as Element).matches("button:focus-visible") &&
        [" ", "Enter"].includes(event.key);
      event.stopPropagation();
      if (isOnButton || event.ctrlKey || event.metaKey || event.altKey) return;
      event.preventDefault();
      if (event.key === "Tab") goRound(event.shiftKey ? -1 : 1);
      else heard(wishOf(event.key), event.key);
    };
    window.addEventListener("keydown", press, true);
    return () => window.removeEventListener("keydown", press, true);
  }, []);
}

/** Tab stays in the show: nothing behind it takes keys, and a window that loses them there has no clipboard afterwards. */
function goRound(step: 1 | -1): void {
  const places = [...document.querySelectorAll<HTMLElement>(".show :is(button, a[href])")];
  const now = places.indexOf(document.activeElement as HTMLElement);
  places.at(now < 0 && step < 0 ? -1 : (now + step) % places.length)?.focus();
}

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
      if (event.key === "Tab" || isOnButton || event.ctrlKey || event.metaKey || event.altKey)
        return;
      event.preventDefault();
      heard(wishOf(event.key), event.key);
    };
    window.addEventListener("keydown", press, true);
    return () => window.removeEventListener("keydown", press, true);
  }, []);
}

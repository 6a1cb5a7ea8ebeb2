import { type ChangeEvent, type KeyboardEvent, type RefObject, useLayoutEffect } from "react";
import type { Session } from "../session.ts";
import { rangeBetween } from "../workbook/ranges.ts";
import { pressKey } from "./keys.ts";
import { retype } from "./typing.ts";

/** What the field over the cell and the formula bar share: both type the same draft. */
export function useDraftField(session: Session, field: RefObject<HTMLTextAreaElement | null>) {
  const { pointed } = session.draft ?? {};
  useLayoutEffect(() => {
    if (pointed) field.current?.setSelectionRange(pointed.end, pointed.end);
  }, [pointed, field]);
  return {
    ref: field,
    rows: 1,
    spellCheck: false,
    onKeyDown: (press: KeyboardEvent<HTMLTextAreaElement>) => pressKey(session, press),
    onChange({ target }: ChangeEvent<HTMLTextAreaElement>) {
      // With a drawing selected, no letter is meant for the cell that was clicked before.
      if (session.visualId && !session.draft) return;
      if (!session.draft) session.wanted = rangeBetween(session.selection.active);
      retype(session, target.value, session.draft?.isFresh ?? true);
    },
  };
}

/** Undo and redo of what was done to the deck, also while others edit it. */
import { notices } from "../../common/index.ts";
import { tryDeckEdit } from "../deck/edit.ts";
import { travelInView } from "../deck/master-view.ts";
import type { tavri } from "../tavri.ts";
import { notUndone } from "./not-undone.ts";
import { stepOut } from "./relay.ts";

/** Takes back the last step, or makes it again. What only the whole deck can, she who is alone in its room does outside. */
export async function travel(ask: typeof tavri.history.undo): Promise<unknown> {
  let why: keyof typeof notUndone | undefined;
  const made = await tryDeckEdit(() =>
    travelInView(async () => {
      const reply = await ask();
      if (!reply || Array.isArray(reply)) return reply;
      why = reply.notUndone;
      return reply.slides ?? null;
    }),
  );
  if ((why === "whole" || why === "large") && stepOut())
    return tryDeckEdit(() => travelInView(async () => ask() as never));
  if (why) notices.note(notUndone[why]);
  return made;
}

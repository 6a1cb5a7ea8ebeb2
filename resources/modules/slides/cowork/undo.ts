/** Undo and redo of what was done to the deck, also while others edit it. */
import { notices, textsOf } from "../../common/index.ts";
import { tryDeckEdit } from "../deck/edit.ts";
import type { tavri } from "../tavri.ts";
import { stepOut } from "./relay.ts";

const texts = textsOf({
  others: [
    "Không hoàn tác được bước này: người khác đã sửa trang đó sau bạn.",
    "This step cannot be undone: somebody else has changed that slide since.",
  ],
  whole: [
    "Khi đang cùng soạn, không hoàn tác được thay đổi này.",
    "While others edit too, this change cannot be undone.",
  ],
  large: [
    "Trang này quá lớn để gửi lại cho mọi người.",
    "This slide is too large to send to the others again.",
  ],
  partly: [
    "Đã hoàn tác, nhưng có phần trên trang không đưa lại được vào bài soạn chung.",
    "Undone, but something on the slide may not come back while others edit too.",
  ],
});

/** Takes back the last step, or makes it again. What only the whole deck can, she who is alone in its room does outside. */
export async function travel(ask: typeof tavri.history.undo): Promise<unknown> {
  let why: keyof typeof texts | undefined;
  const made = await tryDeckEdit(async () => {
    const reply = await ask();
    if (!reply || Array.isArray(reply)) return reply;
    why = reply.notUndone;
    return reply.slides ?? null;
  });
  if ((why === "whole" || why === "large") && stepOut())
    return tryDeckEdit(async () => ask() as never);
  if (why) notices.note(texts[why]);
  return made;
}

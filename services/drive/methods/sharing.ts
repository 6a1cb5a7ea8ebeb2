import { entityFor, type Methods, text, textOrNull } from "../call.ts";
import { Refusal } from "../refusal.ts";

/** Sharing with people, teams and everybody who has the link. */
export const sharing: Methods = {
  "korvo_drive.api.share.set": call => {
    const entity = entityFor(call, "share", text(call, "entity"));
    // Two forms are in use: one names the kind of target and a level, the other a user or team and flags.
    const to = textOrNull(call, "target") ?? textOrNull(call, "user") ?? textOrNull(call, "team");
    if (!to) throw new Refusal(417, "Chưa nói chia sẻ cho ai.");
    const { level, write, share } = call.args;
    entity.shares = entity.shares.filter(entry => entry.to !== to);
    entity.shares.push({ to, write: level === "write" || write === 1, share: share === 1 });
    return { ok: true };
  },
  "korvo_drive.api.share.link": call => {
    entityFor(call, "share", text(call, "entity")).link = true;
    return { ok: true };
  },
  "korvo_drive.api.share.unlink": call => {
    entityFor(call, "share", text(call, "entity")).link = false;
    return { ok: true };
  },
};

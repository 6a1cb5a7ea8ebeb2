/*
 * Answers a page's questions about invitations with the help of the gateway. Listing them and
 * judging a single path both rest on the same read of the list, which keeps a failed request
 * (undefined) apart from an empty list.
 */
import type { CoworkInvite } from "../../bridge/records/shell.ts";
import { answer } from "../common/channels.ts";
import { gatewayFetch } from "../work/cowork/gateway.ts";
import { isRoomOpen } from "../work/cowork/used-rooms.ts";
import { driveEntityOfPath } from "../work/drive/index.ts";

const INVITATIONS = "/v1/cowork/moi";

/** Answers the channels about the files that others have invited the user to. */
export function registerInvitationChannels(): void {
  answer("cowork:loi-moi", async () => {
    const invitations = await readInvitations();
    return { ok: invitations !== undefined, moi: invitations ?? [] };
  });
  answer("cowork:co-moi", async (_, path) => {
    const entity = typeof path === "string" && path ? driveEntityOfPath(path) : null;
    if (!entity) return { vao: false };
    // Neither answer needs the other, so both are fetched at once.
    const [isOpen, invitations] = await Promise.all([isRoomOpen(entity), readInvitations()]);
    if (isOpen || invitations?.some(invitation => invitation.entity === entity))
      return { vao: true };
    // Null means that it is not known: an unreadable list gives null, while a room known to be
    // closed and an empty list give false.
    return { vao: isOpen === null || !invitations ? null : false };
  });
  answer("cowork:bo-moi", async (_, id) => {
    if (typeof id !== "string" || !id) return { ok: false };
    const { ok } = await gatewayFetch("DELETE", `${INVITATIONS}?id=${encodeURIComponent(id)}`);
    return { ok };
  });
}

/** Undefined when the gateway gives no list. */
async function readInvitations(): Promise<CoworkInvite[] | undefined> {
  const { ok, data } = await gatewayFetch("GET", INVITATIONS);
  if (!ok) return undefined;
  const { moi } = (data ?? {}) as { moi?: unknown };
  // A successful reply without an array counts as no invitations, not as a failure.
  return Array.isArray(moi) ? moi : [];
}

/** Who is signed in: name, role, picture, and a fresh word about it from the account server. */

export { signedOut } from "../../bridge/signed-out.ts";
export { initialsOf, roleLabelFor } from "./person.ts";
export { checkSession, refreshSession } from "./refresh-session.ts";
export { announceAvatar, useAvatar } from "./use-avatar.ts";

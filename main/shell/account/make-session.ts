import { z } from "zod";
import type { AccountMode, PublicSession } from "../../../bridge/records/account.ts";
import { signedOut } from "../../../bridge/signed-out.ts";
import type { AccountSession } from "../../common/session.ts";

/** Pages show these texts: anything else in their place counts as missing. */
const maybeText = z.string().nullish().catch(null);

/** An account as the account server describes it. */
export const serverUser = z.object({
  username: z.string().min(1),
  displayName: maybeText,
  email: maybeText,
  school: maybeText,
  role: maybeText,
  loai: maybeText,
});
export type ServerUser = z.infer<typeof serverUser>;

const roleLabels: Readonly<Record<string, string>> = {
  admin: "Quản trị",
  supervisor: "Ban giám hiệu",
  teacher: "Giáo viên",
  student: "Học sinh",
};

/** What a person is called in the interface: the role, and the school when there is one. */
function accountRoleLabel({ role, school }: ServerUser): string {
  const label = (Object.hasOwn(roleLabels, role ?? "") && roleLabels[role ?? ""]) || "Khách";
  return school ? `${label} · ${school}` : label;
}

/** Makes the session to store. The only place that decides between the personal and the school's mode. */
export function sessionFromLogin(login: {
  siteUrl: string;
  token: string;
  expiresAt: unknown;
  user: ServerUser;
  mode: AccountMode;
}): AccountSession {
  const { user } = login;
  const asksForSchool = login.mode === "org";
  const expiresAt = milliseconds(login.expiresAt);
  return {
    siteUrl: login.siteUrl.replace(/\/+$/, ""),
    user: user.username,
    fullName: user.displayName || user.username,
    email: user.email || null,
    school: user.school || null,
    mode: asksForSchool && user.school ? "org" : "personal",
    ...(asksForSchool && !user.school ? { modeDowngraded: true } : {}),
    roleLabel: accountRoleLabel(user),
    ...(user.loai === "ca_nhan" || user.loai === "to_chuc" ? { loai: user.loai } : {}),
    kind: "korvo-session",
    accessToken: login.token,
    ...(expiresAt === undefined ? {} : { expiresAt }),
  };
}

function milliseconds(time: unknown): number | undefined {
  const value = typeof time === "string" ? Date.parse(time) : time;
  return typeof value === "number" && !Number.isNaN(value) ? value : undefined;
}

/** Whether the session's time is over, or will be within the margin. */
export function isSessionLapsed(
  session: AccountSession,
  now = Date.now(),
  marginMs = 30_000,
): boolean {
  return session.expiresAt ? now + marginMs >= session.expiresAt : false;
}

/** What pages may know of the session: everything but the token. */
export function publicSession(session: AccountSession | null): PublicSession {
  if (!session) return signedOut;
  return {
    loggedIn: true,
    siteUrl: session.siteUrl,
    user: session.user,
    fullName: session.fullName,
    email: session.email ?? null,
    school: session.school ?? null,
    mode: session.mode ?? "personal",
    ...(session.modeDowngraded ? { modeDowngraded: true } : {}),
    roleLabel: session.roleLabel,
    ...(session.loai ? { loai: session.loai } : {}),
    kind: session.kind,
  };
}

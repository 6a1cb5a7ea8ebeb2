import type { PublicSession } from "./records/account.ts";

/** The session when nobody is signed in. */
export const signedOut: PublicSession = {
  loggedIn: false,
  siteUrl: "",
  user: "",
  fullName: "",
  email: null,
  school: null,
  mode: "personal",
  roleLabel: "",
  kind: null,
};

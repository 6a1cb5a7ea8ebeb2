import type { PublicSession } from "../../bridge/records/index.ts";

/** Stands in for an account where no main process answers. */
export const demoSession: PublicSession = {
  loggedIn: true,
  siteUrl: "https://demo.korvo.example",
  user: "giaovien@demo.korvo.example",
  fullName: "Giáo viên Demo",
  email: null,
  school: null,
  mode: "personal",
  roleLabel: "Giáo viên · Tổ Toán",
  kind: "demo",
};

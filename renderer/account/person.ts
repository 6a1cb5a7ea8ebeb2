import type { PublicSession } from "../../bridge/records/index.ts";

/** What the account is at its school; empty for a personal one. */
export function roleLabelFor({ loai, school, roleLabel }: PublicSession): string {
  if (loai === "ca_nhan") return "";
  return loai === "to_chuc" || school ? roleLabel : "";
}

/** Two letters in place of a picture. */
export function initialsOf(fullName: string): string {
  const [first = "", ...others] = fullName.normalize("NFC").trim().split(/\s+/);
  const last = others.at(-1);
  const letters = last ? [[...first][0], [...last][0]] : [...first].slice(0, 2);
  return letters.join("").toLocaleUpperCase("vi") || "TV";
}

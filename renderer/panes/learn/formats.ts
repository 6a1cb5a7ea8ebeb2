import { clockText, dateText } from "../../documents/times.ts";
import type { Translate } from "../common/use-text.ts";

export const learnSubjects = ["toan", "ngoai-ngu"] as const;

export function subjectLabel(code: string, t: Translate): string {
  if (code === "toan") return t("learnSubjectMath");
  return code === "ngoai-ngu" ? t("learnSubjectLang") : code;
}

/** A time as dd/MM/yyyy HH:mm on this computer's clock; "" for what is none. */
export function learnDateText(time: string | number | null): string {
  const date = new Date(time ?? Number.NaN);
  return Number.isNaN(date.getTime()) ? "" : `${dateText(date)} ${clockText(date)}`;
}

/** The value of a date-and-time field as the server takes it; null for none. */
export function localDueToIso(value: string): string | null {
  const date = new Date(value);
  return Number.isNaN(date.getTime()) ? null : date.toISOString();
}

/** The parts that are there, with dots between them. */
export const dotted = (...parts: (string | false | null)[]): string =>
  parts.filter(Boolean).join(" · ");

/** Logs of one JSON record a line. */
import { isRecord, tryParseJson } from "./loose-values.ts";

/** The records of a log; a line that is blank, torn or no record is passed over. */
export function parseJsonLines(text: string): Record<string, unknown>[] {
  return text.split("\n").filter(Boolean).map(tryParseJson).filter(isRecord);
}

export function toJsonLines(records: readonly object[]): string {
  return records.map(record => `${JSON.stringify(record)}\n`).join("");
}

/** Whether a stop cut the log's last line short: what is added next needs a line feed before it. */
export function endsTorn(text: string): boolean {
  return text !== "" && !text.endsWith("\n");
}

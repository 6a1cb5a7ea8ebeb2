/** How stored chats write times and texts. */

const MAX_MESSAGE_CHARS = 32_000;
const MAX_TOOL_IO_CHARS = 16_000;
const TRUNCATED_SUFFIX = "\n\n[truncated]";

/** The current time in UTC, like "2026-09-16T04:05:06.789Z". */
export function nowIso(): string {
  return new Date().toISOString();
}

/** A chat message cut to what is stored of it; the cut is marked. */
export function storedMessage(text: string): string {
  if (text.length <= MAX_MESSAGE_CHARS) return text;
  return text.slice(0, MAX_MESSAGE_CHARS) + TRUNCATED_SUFFIX;
}

/** A tool's input or output cut to what is stored of it. */
export function storedToolText(text: string): string {
  return text.slice(0, MAX_TOOL_IO_CHARS);
}

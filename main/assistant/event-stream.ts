/**
 * The blocks of an event stream as they arrive: what stands between blank lines, with plain line feeds. What no
 * blank line has ended when the stream ends is dropped, unless the reader can tell by itself whether that `rest` is
 * whole.
 */
export async function* eventBlocks(
  body: ReadableStream<Uint8Array>,
  { rest = false } = {},
): AsyncGenerator<string> {
  const decoder = new TextDecoder();
  // Only added to, never looked through: for a long block that would hold up everything else.
  let begun = "";
  /** The end of a chunk that may be half of a blank line. */
  let held = "";
  for await (const chunk of body) {
    const text = held + decoder.decode(chunk, { stream: true });
    const whole = text.endsWith("\r") ? text.slice(0, -1) : text;
    const lines = whole.replaceAll("\r\n", "\n");
    const lineEnd = lines.endsWith("\n") && !lines.endsWith("\n\n") ? "\n" : "";
    held = lineEnd + text.slice(whole.length);

    const [first = "", ...others] = lines.slice(0, lines.length - lineEnd.length).split("\n\n");
    begun += first;
    for (const next of others) {
      yield begun;
      begun = next;
    }
  }
  if (rest && begun) yield begun;
}

/** An event of the gateway; data that is not JSON stays text. */
export interface GatewayEvent {
  readonly event: string;
  readonly data: unknown;
}

/** Reads one block; nothing when it carries no data. */
export function parseSseFrame(frame: string): GatewayEvent | undefined {
  let event = "message";
  let data = "";
  for (const line of frame.split("\n")) {
    if (line.startsWith("event:")) event = line.slice("event:".length).trim();
    if (line.startsWith("data:")) data += line.slice("data:".length).trim();
  }
  if (!data) return undefined;
  try {
    return { event, data: JSON.parse(data) };
  } catch {
    return { event, data };
  }
}

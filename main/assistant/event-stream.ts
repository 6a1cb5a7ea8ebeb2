/**
 * The blocks of an event stream as they arrive: what stands between blank lines, with plain line feeds. What no
 * blank line has ended when the stream ends is dropped.
 */
export async function* eventBlocks(body: ReadableStream<Uint8Array>): AsyncGenerator<string> {
  const decoder = new TextDecoder();
  let waiting = "";
  for await (const chunk of body) {
    waiting += decoder.decode(chunk, { stream: true });
    // A carriage return at the end may belong to a line feed that is still to come.
    const whole = waiting.endsWith("\r") ? waiting.slice(0, -1) : waiting;
    const blocks = whole.replaceAll("\r\n", "\n").split("\n\n");
    waiting = (blocks.pop() ?? "") + waiting.slice(whole.length);
    yield* blocks;
  }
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

/** A page that talks to the model's channels, and replies as the providers write them. */
import type { ServerResponse } from "node:http";
import { setImmediate as nextTurn } from "node:timers/promises";
import { aiMembers } from "../../../bridge/ai.ts";
import type { AiStreamChunk, AiStreamRequest } from "../../../bridge/records/ai.ts";
import { usePlatform } from "../../../platform/current.ts";
import { memoryPlatform } from "../../../platform/memory/index.ts";
import { registerAiIpc } from "./index.ts";

/**
 * Each call makes a new memory platform with one window, and questions go through that same
 * platform. The platform is put in place before the channels are registered.
 */
export function aiPage() {
  const platform = memoryPlatform();
  usePlatform(platform);
  registerAiIpc();
  const bridge = { kind: "document", members: aiMembers };
  const { page } = platform.windows.create({ title: "", bridge });
  const ask = <T>(channel: string, ...args: unknown[]) =>
    platform.channels.ask<T>(page, `ai:${channel}`, ...args);
  const chunks = () => page.sent.map(({ values }) => values[0] as AiStreamChunk);

  /** The pieces of one turn, without its pings. */
  async function stream(settings: object, more: Partial<AiStreamRequest> = {}) {
    // Marks where this turn begins, since the page keeps what earlier turns sent. If two turns
    // overlap, the later result can also hold pieces of the first.
    const before = page.sent.length;
    const messages = [{ role: "user", text: "q" }];
    await ask("stream", { requestId: "r", settings, system: "s", messages, ...more });
    return chunks()
      .slice(before)
      .filter(({ type }) => type !== "ping")
      .map(({ requestId: _, ...piece }) => piece);
  }
  return { platform, ask, stream, chunks };
}

/**
 * Passing undefined as the model gives "m" as well.
 */
export const settingsFor = (provider: string, baseUrl: string, model = "m") => ({
  provider,
  providers: { [provider]: { apiKey: "key", model, baseUrl } },
});

/** An event stream that leaves byte by byte, so that every place is cut once. */
export function events(...payloads: (object | string)[]) {
  // Strings go out as they are, which allows payloads that are not JSON, such as "[DONE]".
  const text = payloads.map(data => (typeof data === "string" ? data : JSON.stringify(data)));
  const bytes = Buffer.from(text.map(data => `event: x\r\ndata: ${data}\r\n\r\n`).join(""));
  return async (response: ServerResponse) => {
    response.writeHead(200, { "Content-Type": "text/event-stream" });
    // The pause after each write gives the reader a chance to see the bytes apart. An emoji of
    // four UTF-8 bytes is thus split three times, and so is each line ending.
    for (const byte of bytes) {
      response.write(Buffer.of(byte));
      await nextTurn();
    }
    response.end();
  };
}

/**
 * A string body is sent untouched, so a reply can claim to be JSON and still be broken or be HTML.
 */
export const whole =
  (body: object | string, status = 200) =>
  (response: ServerResponse) =>
    void response
      .writeHead(status, { "Content-Type": "application/json" })
      .end(typeof body === "string" ? body : JSON.stringify(body));

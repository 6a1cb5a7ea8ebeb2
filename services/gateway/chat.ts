/*
 * Answers a chat question with a stream of server-sent events. The body is checked first, so that
 * a refusal is thrown while no header has gone out. The message and the attachment names then
 * choose the steps, which are written one after the other at the given pace. A stream that runs to
 * its end closes with usage and done; one that breaks off or meets an error event closes without
 * them.
 */
import { randomUUID } from "node:crypto";
import type { ServerResponse } from "node:http";
import { basename } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { foldText } from "../../main/assistant/topics/text.ts";
import { stepsFor } from "./demonstrations.ts";
import { type GatewayCall, Refusal, type Route } from "./http.ts";

const limits = { message: 16_000, attachments: 5 };
const models = new Set(["pirro", "pirro-pro"]);

/** The chat: a stream of events for each question. `pieceEveryMs`: the pace at which answers are said. */
export function chatRoutes(pieceEveryMs: number): Record<string, Route> {
  return {
    async "POST /v1/pirro/chat"({ body, gone, response }) {
      const { message, attached, conversation_id } = checked(body);
      const steps = stepsFor(message, attached);
      // The connection is dropped before any header, so the caller sees a failed request and not
      // an empty answer. One such step among others is enough.
      if (steps.includes("hang up")) return void response.destroy();
      startStream(response);
      const write = (event: string, data: unknown) =>
        void response.write(`event: ${event}\ndata: ${JSON.stringify(data)}\n\n`);

      for (const step of steps) {
        // When the signal aborts, the wait rejects and the loop is left, so no further steps are
        // written. A pace of 0 skips the timer altogether.
        if (pieceEveryMs) await pause(pieceEveryMs, undefined, { signal: gone });
        // "hang up" was dealt with above, so the string here is "break off": the reply ends in
        // good order, but without done.
        if (typeof step === "string") return void response.end();
        const [event, data] = step;
        write(event, data);
        if (event === "error") return void response.end();
      }
      write("usage", { prompt_tokens: message.length, completion_tokens: 0, model: "local" });
      write("done", {
        message_id: `m_${randomUUID()}`,
        conversation_id,
        title: message.slice(0, 48),
      });
      response.end();
    },

    // The run ends when its caller closes the stream; the request only has to be well formed.
    "POST /v1/pirro/cancel"({ body }) {
      if (typeof body.run_id !== "string") throw new Refusal(422, "Thiếu run_id.");
    },
  };
}

/** Starts a reply of events that nothing on the way holds back. */
export function startStream(response: ServerResponse): void {
  response.writeHead(200, {
    "Content-Type": "text/event-stream; charset=utf-8",
    "Cache-Control": "no-store",
  });
}

function checked(body: GatewayCall["body"]) {
  const { message, attachments, model_alias, conversation_id } = body;
  if (typeof message !== "string" || !message || message.length > limits.message) {
    throw new Refusal(422, `Tin nhắn phải có từ 1 đến ${limits.message} ký tự.`);
  }
  if (!Array.isArray(attachments) || attachments.length > limits.attachments) {
    throw new Refusal(422, `Mỗi lượt gửi được nhiều nhất ${limits.attachments} tệp.`);
  }
  // The key alone counts, whatever its value; a body without it may hold the same words and pass.
  if ("chu_de_id" in body && foldText(message).includes("may chu cu")) {
    throw new Refusal(422, "Máy chủ cũ chưa biết chủ đề.");
  }
  if (!models.has(String(model_alias))) throw new Refusal(422, "Không có mô hình này.");
  // Only the last part of an attachment's id is kept: "a/b.docx" becomes "b.docx". An entry
  // without an id becomes the text "undefined" and does not fail.
  return {
    message,
    attached: attachments.map(attachment => basename(String(attachment?.id))),
    conversation_id: typeof conversation_id === "string" ? conversation_id : `c_${randomUUID()}`,
  };
}

import { setTimeout as pause } from "node:timers/promises";
import type { CompletionMessage } from "../../main/assistant/direct/completions.ts";
import { textOfContent } from "../../main/assistant/direct/user-content.ts";
import type { ToolDefinition } from "../../main/assistant/tools/index.ts";
import { startStream } from "./chat.ts";
import { Refusal, type Route } from "./http.ts";

/**
 * The model's endpoint, without a model: it calls the first tool that it is offered, once, and then says what the
 * tool answered.
 */
export function completionRoutes(pieceEveryMs: number): Record<string, Route> {
  return {
    async "POST /v1/chat/completions"({ body, gone, response }) {
      if (!Array.isArray(body.messages) || !body.messages.length) {
        throw new Refusal(422, "Thiếu messages.");
      }
      const messages = body.messages as CompletionMessage[];
      const offered = body.tool_choice === "auto" ? (body.tools as ToolDefinition[]) : [];
      startStream(response);
      for (const delta of deltas(messages, offered)) {
        if (pieceEveryMs) await pause(pieceEveryMs, undefined, { signal: gone });
        response.write(`data: ${JSON.stringify({ choices: [{ delta }] })}\n\n`);
      }
      response.end("data: [DONE]\n\n");
    },
  };
}

function deltas(messages: CompletionMessage[], offered: readonly ToolDefinition[]): unknown[] {
  const question = messages.findLast(message => message.role === "user");
  const asked = question ? textOfContent(question.content) : "";
  const results = messages.filter(message => message.role === "tool");
  const tool = offered.find(({ function: { name } }) => name !== "web_search");
  if (tool && !results.length) {
    const { name, parameters } = tool.function;
    const args = Object.fromEntries(
      (parameters.required ?? []).map(key => [key, parameters.properties[key]?.enum?.[0] ?? asked]),
    );
    const written = JSON.stringify(args);
    const call = { index: 0, id: "call_1", type: "function", function: { name, arguments: "" } };
    return [
      { tool_calls: [call] },
      ...(written.match(/.{1,8}/gs) ?? []).map(piece => ({
        tool_calls: [{ index: 0, function: { arguments: piece } }],
      })),
    ];
  }
  const said = [
    "Mình trả lời thay gateway từ máy này, và không phải mô hình ngôn ngữ.",
    ...results.map(({ content }) => `Công cụ trả về:\n\n\`\`\`json\n${content}\n\`\`\``),
  ].join("\n\n");
  return (said.match(/\s*\S+/g) ?? []).map(content => ({ content }));
}

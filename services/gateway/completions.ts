import { randomUUID } from "node:crypto";
import { setTimeout as pause } from "node:timers/promises";
import type { CompletionMessage } from "../../main/assistant/direct/completions.ts";
import { textOfContent } from "../../main/assistant/direct/user-content.ts";
import type { ToolDefinition } from "../../main/assistant/tools/index.ts";
import { startStream } from "./chat.ts";
import { namedUses, nextMove, type ToolUse } from "./document-model.ts";
import { Refusal, type Route } from "./http.ts";

/** The model's endpoint, without a model: for the chat without a gateway, and for the agents of documents. */
export function completionRoutes(pieceEveryMs: number): Record<string, Route> {
  const complete: Route = async ({ body, gone, response }) => {
    if (!Array.isArray(body.messages) || !body.messages.length) {
      throw new Refusal(422, "Thiếu messages.");
    }
    const messages = body.messages as CompletionMessage[];
    const offered = (body.tool_choice === "none" ? [] : (body.tools ?? [])) as ToolDefinition[];
    // Only the chat says whether tools may be used.
    const move = "tool_choice" in body ? chatMove(messages, offered) : nextMove(messages, offered);
    if (!body.stream && typeof move === "string") {
      return { choices: [{ message: { content: move }, finish_reason: "stop" }] };
    }
    startStream(response);
    for (const choice of choicesOf(move)) {
      if (pieceEveryMs) await pause(pieceEveryMs, undefined, { signal: gone });
      response.write(`data: ${JSON.stringify({ choices: [choice] })}\n\n`);
    }
    return void response.end("data: [DONE]\n\n");
  };
  return { "POST /v1/chat/completions": complete, "POST /chat/completions": complete };
}

/** Calls the tool that the question names, else the first that it is offered, once, and then says what the tool answered. */
function chatMove(
  messages: readonly CompletionMessage[],
  offered: readonly ToolDefinition[],
): ToolUse | string {
  const question = messages.findLast(message => message.role === "user");
  const asked = question ? textOfContent(question.content) : "";
  const results = messages.filter(message => message.role === "tool");
  const tool = offered.find(({ function: { name } }) => name !== "web_search");
  if (tool && !results.length) {
    const [named] = namedUses(
      asked,
      offered.map(one => one.function.name),
    );
    if (named) return named;
    const { name, parameters } = tool.function;
    const input = Object.fromEntries(
      (parameters.required ?? []).map(key => [key, parameters.properties[key]?.enum?.[0] ?? asked]),
    );
    return { name, input };
  }
  return [
    "Mình trả lời thay gateway từ máy này, và không phải mô hình ngôn ngữ.",
    ...results.map(({ content }) => `Công cụ trả về:\n\n\`\`\`json\n${content}\n\`\`\``),
  ].join("\n\n");
}

/** An answer or a call in the small pieces in which a model says it. */
function choicesOf(move: ToolUse | string): object[] {
  if (typeof move === "string") {
    const words = (move.match(/\s*\S+/g) ?? []).map(content => ({ delta: { content } }));
    return [...words, { delta: {}, finish_reason: "stop" }];
  }
  const piece = (call: object) => ({ delta: { tool_calls: [{ index: 0, ...call }] } });
  const written = JSON.stringify(move.input).match(/.{1,24}/gsu) ?? [];
  return [
    piece({ id: `call_${randomUUID()}`, type: "function", function: { name: move.name } }),
    ...written.map(text => piece({ function: { arguments: text } })),
    { delta: {}, finish_reason: "tool_calls" },
  ];
}

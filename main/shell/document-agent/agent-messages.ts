import type { DocAgentAsk } from "../../../bridge/records/chat.ts";

type AgentHistory = DocAgentAsk["history"];

const historyLimit = 8;
const historyTextLimit = 20_000;

/** The text of a message whose content is a text or a list of parts. */
function agentMessageText(content: unknown): string {
  if (typeof content === "string") return content;
  if (!Array.isArray(content)) return "";
  return content
    .map(part => (part?.type === "text" && typeof part.text === "string" ? part.text : ""))
    .filter(text => text !== "")
    .join("\n");
}

/** The latest messages of a conversation as a document's agent takes them, oldest first. */
export function agentHistory(messages: unknown): AgentHistory {
  if (!Array.isArray(messages)) return [];
  return messages
    .filter(message => message?.role === "user" || message?.role === "assistant")
    .map(message => ({ role: message.role, content: agentMessageText(message.content).trim() }))
    .filter(message => message.content !== "")
    .slice(-historyLimit)
    .map(({ role, content }) => ({ role, content: content.slice(0, historyTextLimit) }));
}

const notReadyCodes = new Set(["not_ready", "no_agent", "busy"]);

/** Whether an agent's event says that it cannot take the request yet. */
export function isAgentNotReady(event: string, code: string): boolean {
  return event === "error" && notReadyCodes.has(code);
}

/** What follows the last dot of a file's name; "" for a name without one. */
export function extensionOf(name: string): string {
  return name.includes(".") ? name.slice(name.lastIndexOf(".") + 1) : "";
}

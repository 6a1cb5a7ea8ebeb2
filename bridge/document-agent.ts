import { aiMembers, projectMembers } from "./ai.ts";
import { type BridgeObject, event, request, send } from "./define.ts";
import type { ChatEvent, DocAgentAsk } from "./records/chat.ts";
import type { AttachmentPrefix } from "./records/documents.ts";

declare module "./define.ts" {
  interface Sends {
    "dunmo:agent-event": (event: ChatEvent) => void;
    "dunmo:agent-opened": () => void;
  }
  interface Events {
    "dunmo:agent-ask": (ask: DocAgentAsk) => void;
    "dunmo:agent-cancel": (requestId: string) => void;
    "dunmo:agent-navigate": (target: number | string) => void;
  }
}

/**
 * The area `agent` of every document page. Asked a question, the page answers with events of the chat: the first
 * within 3 seconds, "done" or "error" at the end; an "error" with the code "not_ready", "no_agent" or "busy" while
 * it cannot take the question. `opened` says that the document is open, or cannot be: until then questions wait.
 * `onNavigate` brings a place into view: a block or page number, or a whole link.
 */
export const documentAgentMembers = {
  onAsk: event("dunmo:agent-ask"),
  onCancel: event("dunmo:agent-cancel"),
  onNavigate: event("dunmo:agent-navigate"),
  answer: send("dunmo:agent-event"),
  opened: send("dunmo:agent-opened"),
};

/** All that a page spreads into its members to have the agent of `resources/modules/common`. */
export const agentMembers = {
  agent: documentAgentMembers,
  ai: aiMembers,
  project: projectMembers,
  attachments: attachmentMembers("files:"),
};

/** The area `attachments` of a page that has the attachment channels under a name of its own. */
export function attachmentMembers(prefix: AttachmentPrefix) {
  return {
    pick: request(`${prefix}pick`),
    add: request(`${prefix}add`),
    addPastedImage: request(`${prefix}add-pasted-image`),
    read: request(`${prefix}read`),
    readImage: request(`${prefix}read-image`),
  };
}

export type AgentBridge = BridgeObject<typeof agentMembers>;

import { setTimeout as pause } from "node:timers/promises";
import type { ChatEvent, DocAgentAsk } from "../../../bridge/records/chat.ts";
import { baseName } from "../../common/base-name.ts";
import { stringOf } from "../../common/loose-values.ts";
import { shell } from "../../common/shell/state.ts";
import { extensionOf } from "../../shell/document-agent/agent-messages.ts";
import {
  askedPage,
  handedOffRequests,
  waitForAgentEvent,
} from "../../shell/document-agent/index.ts";
import type { OpenedDocument } from "../tools/tool.ts";
import type { Turn } from "../turn.ts";

/** How long a new document may take until its agent answers. */
const readyWithinMs = 20_000;
const listenMs = 500;
const pauseMs = 400;

/**
 * Gives a question to the agent of the document that a tool has opened, whichever tab the user looks at by now. The
 * agent's events then reach the page by themselves. False: there is no document. Rejects when the user stops the
 * turn.
 */
export async function handOver(
  turn: Turn,
  { tabId }: OpenedDocument,
  question: Omit<DocAgentAsk, "requestId">,
): Promise<boolean> {
  const { requestId, signal } = turn;
  turn.send("status", { text: "Đã mở tài liệu, đang ghi…" });
  const page = shell.tabs?.pageOf(tabId);
  if (!page) {
    turn.sendError("no_agent", "Đã tạo tệp nhưng không mở được tab tài liệu.");
    return false;
  }
  handedOffRequests.set(requestId, page);
  const outcome = await waitForDocAgent({
    gui() {
      signal.throwIfAborted();
      page.send("dunmo:agent-ask", { requestId, ...question } satisfies DocAgentAsk);
    },
    doiSuKien: milliseconds => waitForAgentEvent(requestId, milliseconds),
    ngu: milliseconds => pause(milliseconds, undefined, { signal }),
    daNhan: () => askedPage(requestId) !== undefined || !handedOffRequests.has(requestId),
    hetGioMs: readyWithinMs,
  });
  if (outcome === "het_gio") {
    handedOffRequests.delete(requestId);
    // Or it would write into a document of which the user has just been told that it could not.
    page.send("dunmo:agent-cancel", requestId);
    turn.sendError(
      "no_agent",
      "Tài liệu chưa mở xong nên chưa nhận được yêu cầu. Thử lại sau giây lát.",
    );
  }
  return true;
}

interface AgentWait {
  /** Sends the question. */
  readonly gui: () => void;
  readonly doiSuKien: (milliseconds: number) => Promise<ChatEvent | null>;
  readonly ngu: (milliseconds: number) => Promise<unknown>;
  /** Whether the agent has taken the question, also while nobody listened. */
  readonly daNhan: () => boolean;
  readonly hetGioMs: number;
}

/** Asks again and again until the agent takes the question or the time is up. */
async function waitForDocAgent({
  gui,
  doiSuKien,
  ngu,
  daNhan,
  hetGioMs,
}: AgentWait): Promise<"ok" | "het_gio"> {
  const start = performance.now();
  while (performance.now() - start < hetGioMs) {
    const next = doiSuKien(listenMs);
    gui();
    const event = await next;
    if (event && !isOpening(event)) return "ok";
    await ngu(pauseMs);
    if (daNhan()) return "ok";
  }
  return "het_gio";
}

/** The document is still opening; a busy agent has at least taken note. */
function isOpening({ event, data }: ChatEvent): boolean {
  const code = (data as { code?: unknown } | null)?.code;
  return event === "error" && (code === "not_ready" || code === "no_agent");
}

/** The files of a chat request as a document's agent takes them. */
export function agentAttachments(attachments: unknown): DocAgentAsk["attachments"] {
  if (!Array.isArray(attachments)) return [];
  return attachments.slice(0, 5).flatMap(attachment => {
    const local = attachment?.type === "local_upload_entity" ? stringOf(attachment.id) : "";
    const path = stringOf(attachment?.path) || local;
    if (!path) return [];
    const name = stringOf(attachment.name) || baseName(path);
    const ext = stringOf(attachment.ext).replace(/^\./, "") || extensionOf(name);
    const sizeBytes = typeof attachment.sizeBytes === "number" ? attachment.sizeBytes : 0;
    return [{ path, name, ext: ext.toLowerCase(), sizeBytes }];
  });
}

import { randomUUID } from "node:crypto";
import { appendFile, mkdir } from "node:fs/promises";
import { join } from "node:path";
import type { RunningService } from "../service.ts";
import { chatRoutes } from "./chat.ts";
import { completionRoutes } from "./completions.ts";
import { type CoworkSettings, coworkService } from "./cowork.ts";
import { type Route, serve } from "./http.ts";
import { topicRoutes } from "./topics.ts";

export interface GatewaySettings extends CoworkSettings {
  /** Milliseconds between the pieces of an answer; 0 says it at once. */
  readonly pieceEveryMs?: number;
}

/**
 * Starts the assistant's gateway: the chat with a Pirro that is no language model and says so, the topics of a
 * user's devices, the model's endpoint, and the rooms in which files of Drive are edited together.
 */
export async function startGateway(settings: GatewaySettings): Promise<RunningService> {
  const { folder, pieceEveryMs = 15 } = settings;
  await mkdir(folder, { recursive: true });
  const cowork = coworkService(settings);
  const running = await serve(
    {
      ...chatRoutes(pieceEveryMs),
      ...topicRoutes(folder),
      ...completionRoutes(pieceEveryMs),
      ...cowork.routes,
      ...smallRoutes(folder),
    },
    settings,
    cowork.upgrade,
  );
  return {
    url: running.url,
    async close() {
      await cowork.stop();
      await running.close();
    },
  };
}

function smallRoutes(folder: string): Record<string, Route> {
  return {
    async "POST /v1/pirro/feedback"({ account, body }) {
      const id = randomUUID();
      const line = JSON.stringify({ id, user: account.user, ...body });
      await appendFile(join(folder, "feedback.jsonl"), `${line}\n`);
      return { id };
    },
    // Conversations live in the topics alone; there is nothing else to delete.
    "DELETE /v1/pirro/conversations/": () => ({}),
    "POST /v1/search/image": () => ({ results: [] }),
    "POST /v1/rag/query": () => ({ facts: [], chua_tong_hop: true }),
    "POST /v1/drive/text": () => ({ text: null, ly_do: "chua_trich_chu" }),
  };
}

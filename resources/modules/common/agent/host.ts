import type { AgentBridge } from "../../../../bridge/document-agent.ts";

/** What a page with an agent reaches of the main process. */
export const { tavri: host } = globalThis as unknown as { tavri: AgentBridge };

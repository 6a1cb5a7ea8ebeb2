import { httpRequest } from "../../common/http.ts";
import type { DecisionServices } from "./decision.ts";
import type { TopicSnapshot } from "./sync.ts";

export interface GatewayAccess {
  readonly docGatewayUrl: () => string;
  /** Throws when the account that the topics belong to is not signed in. */
  readonly authHeader: () => Readonly<Record<string, string>>;
  readonly userAgent: () => string;
}

/** The user waits for these two answers; without them the message goes by the other rules. */
const questionLimitMs = 5_000;
const exchangeLimitMs = 60_000;

/** What the topics ask of the gateway. Every failure, of the request or by status, rejects. */
export function topicGateway({ docGatewayUrl, authHeader, userAgent }: GatewayAccess) {
  async function topicGatewayRequest(path: string, timeoutMs: number, json?: unknown) {
    const reply = await httpRequest(docGatewayUrl() + path, {
      headers: {
        ...authHeader(),
        "User-Agent": userAgent(),
        "Content-Type": "application/json",
      },
      timeoutMs,
      ...(json === undefined ? {} : { json }),
    });
    if (!reply.ok) throw new Error(`gateway ${path} trả ${reply.status}`);
    return reply.json as Record<string, unknown> | undefined;
  }

  return {
    async embed(text: string): Promise<number[] | undefined> {
      const reply = await topicGatewayRequest("/v1/embed", questionLimitMs, { input: [text] });
      const embedding = (reply?.data as { embedding?: unknown }[] | undefined)?.[0]?.embedding;
      return Array.isArray(embedding) ? embedding : undefined;
    },

    /** A classifier for a message with these files attached. */
    classifier:
      (fileNames: readonly string[]): DecisionServices["phanLoai"] =>
      async (tail, text) => {
        const reply = await topicGatewayRequest("/v1/chat/phan-loai-chu-de", questionLimitMs, {
          cuoi_chu_de: tail,
          tin_moi: text,
          ...(fileNames.length ? { meta_tin_moi: { tep: fileNames.map(ten => ({ ten })) } } : {}),
        });
        const verdict = reply?.cung_chu_de;
        return typeof verdict === "boolean" ? verdict : undefined;
      },

    push: (snapshot: TopicSnapshot, deviceId: string): Promise<unknown> =>
      topicGatewayRequest("/v1/pirro/chu-de", exchangeLimitMs, {
        ...snapshot,
        thiet_bi: deviceId,
      }),

    async pull(since: number, deviceId: string): Promise<unknown[]> {
      const query = `tu_luc=${since}&thiet_bi=${encodeURIComponent(deviceId)}`;
      const reply = await topicGatewayRequest(`/v1/pirro/chu-de?${query}`, exchangeLimitMs);
      return Array.isArray(reply?.data) ? reply.data : [];
    },
  };
}

export type TopicGateway = ReturnType<typeof topicGateway>;

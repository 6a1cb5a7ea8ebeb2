import { createHash } from "node:crypto";
import { join } from "node:path";
import { platform } from "../../../platform/current.ts";
import { gatewayBaseUrl, userAgentFor } from "../../common/brand.ts";
import { JsonRecord } from "../../common/json-file.ts";
import { type AccountSession, accountOf, authHeaders, readSession } from "../../common/session.ts";
import { shell } from "../../common/shell/state.ts";
import type { TopicService } from "../../common/shell/topic-service.ts";
import { createTopicService } from "./service.ts";

/** Services opened in this run. They stay, so that a turn under way ends where it began. */
const opened = new Map<string, Promise<TopicService | undefined>>();

/**
 * The topics of whoever is signed in; nobody sees or sends another's. Undefined without a session, and when they
 * could not be opened: the chat then runs without topics.
 */
export async function accountTopics(): Promise<TopicService | undefined> {
  const session = readSession();
  if (!session) return undefined;
  const account = accountOf(session);
  let service = opened.get(account);
  if (!service) {
    service = open(session).catch(error => {
      console.warn("[chu-de] khởi tạo hỏng, chat chạy như cũ:", error);
      return undefined;
    });
    opened.set(account, service);
  }
  shell.topicService = await service;
  return shell.topicService;
}

async function open(session: AccountSession): Promise<TopicService> {
  const account = accountOf(session);
  const userData = platform.app.folder("userData");
  const ownerless = !firstOwner.read();
  const first = ownsFirstStore(session);
  return createTopicService({
    docGatewayUrl: gatewayBaseUrl,
    authHeader() {
      const current = readSession();
      if (!current || accountOf(current) !== account) throw new Error("not signed in");
      return authHeaders(current);
    },
    userAgent: () => userAgentFor(platform.app.version),
    duongDanUserData: first ? userData : join(userData, "chu-de", digest(account)),
    // What the page has kept is from before topics had owners, and goes to the first. Later it may be anybody's.
    ...(first && ownerless ? { duongDanConversations: join(userData, "conversations.json") } : {}),
  });
}

type Owner = Pick<AccountSession, "user" | "siteUrl">;
const firstOwner = new JsonRecord<Owner | undefined>(
  () => join(platform.app.folder("userData"), "chu-de", "chu-nhan.json"),
  value => value as Owner | undefined,
);

/**
 * The first account of this device keeps the store at the top of the folder, which may be older than this rule;
 * the demo is nobody's and never claims it.
 */
function ownsFirstStore({ user, siteUrl, kind }: AccountSession): boolean {
  const owner = firstOwner.read();
  if (owner) return owner.user === user && owner.siteUrl === siteUrl;
  if (kind === "demo") return false;
  firstOwner.write({ user, siteUrl });
  return true;
}

function digest(text: string): string {
  return createHash("sha256").update(text).digest("hex").slice(0, 16);
}

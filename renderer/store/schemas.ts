import * as z from "zod/mini";
import type {
  ChatEventData,
  ChatEventKind,
  ChatRequest,
  ChatStreamEvent,
} from "../../bridge/records/index.ts";

// Compiled checks need a right that the page's content policy does not give.
z.config({ jitless: true });

const text = z.string();
const maybeText = z.optional(text);
const number = z.number();

const chatAttachment = z.object({
  type: z.enum(["drive_entity", "local_upload_entity"]),
  id: text.check(z.minLength(1)),
  title: maybeText,
  path: maybeText,
  ext: maybeText,
  sizeBytes: z.optional(number),
});

const allowed = z._default(z.boolean(), true);

/** In UTF-16 code units. */
export const mostAttachments = 5;
export const longestMessage = 16_000;

const chatRequest = z.object({
  conversation_id: maybeText,
  message: text.check(z.minLength(1), z.maxLength(longestMessage)),
  attachments: z._default(z.array(chatAttachment).check(z.maxLength(mostAttachments)), []),
  model_alias: z._default(z.enum(["pirro", "pirro-pro"]), "pirro"),
  scope: z._default(z.object({ org: allowed, personal: allowed, company: allowed }), {
    org: true,
    personal: true,
    company: true,
  }),
  chu_de_id: maybeText,
  mo_chu_de: z.optional(z.boolean()),
  tra_loi_id: maybeText,
  cat_boi: maybeText,
  ngu_canh: z.optional(z.array(z.object({ role: z.enum(["user", "assistant"]), content: text }))),
});

/** The request with its defaults filled in, or nothing when it may not be sent. */
export function checkChatRequest(request: z.input<typeof chatRequest>): ChatRequest | undefined {
  return chatRequest.safeParse(request).data as ChatRequest | undefined;
}

const eventData = {
  status: z.object({ text }),
  delta: z.object({ text }),
  tool_call: z.object({
    id: text,
    tool: text,
    display: text,
    requires_confirm: z.optional(z.boolean()),
    args: z.optional(z.record(text, z.unknown())),
  }),
  tool_result: z.object({ id: text, summary: text }),
  citation: z.object({
    n: number,
    entity: text,
    title: text,
    scope: text,
    page: z.nullish(number),
    snippet: maybeText,
    url: z.nullish(text),
  }),
  table: z.object({
    title: text,
    columns: z.array(text),
    rows: z.array(z.array(text)),
    source_n: z.optional(number),
  }),
  chart: z.object({
    type: text,
    title: text,
    labels: z.array(text),
    datasets: z.array(z.object({ label: text, data: z.array(number) })),
    source_n: z.optional(number),
  }),
  handoff: z.object({ id: text, target: text, kind: text, title: text }),
  usage: z.object({ prompt_tokens: number, completion_tokens: number, model: text }),
  done: z.object({
    message_id: text,
    conversation_id: text,
    title: text,
    run_id: maybeText,
    chu_de_id: maybeText,
    mo_chu_de: z.optional(z.boolean()),
    cat_boi: maybeText,
  }),
  chu_de_moi: z.object({ chu_de_id: text, tin_goc_id: maybeText }),
  // The gateway sends its own commands under the same name: only their results belong on the page.
  chu_de_lenh: z.object({ ok: z.boolean(), nhat_ky: text }),
  chu_de: z.object({
    chu_de_id: text,
    mo_chu_de: z._default(z.boolean(), false),
    cat_boi: z.nullish(text),
    tai_luc: number,
    tin_user_id: text,
    ten_chu_de: maybeText,
  }),
  error: z.object({ code: text, message_vi: text }),
} satisfies { [Kind in ChatEventKind]: z.ZodMiniType<ChatEventData[Kind]> };

/** The event that a server-sent frame holds, or nothing when the page cannot use it. */
export function parseStreamFrame(frame: string): ChatStreamEvent | undefined {
  let event = "message";
  const lines: string[] = [];
  for (const line of frame.split(/\r?\n/)) {
    if (line.startsWith("event:")) event = line.slice(6).trim();
    else if (line.startsWith("data:")) lines.push(line.slice(5).trim());
  }
  if (!lines.length || !Object.hasOwn(eventData, event)) return;
  try {
    const data = eventData[event as keyof typeof eventData].parse(JSON.parse(lines.join("\n")));
    return { event, data } as ChatStreamEvent;
  } catch {
    return;
  }
}

/** Progress texts that come with every search and tell the reader nothing. */
export const isHiddenStatus = (text: string) => /tra cứu nguồn|looking up sources/i.test(text);

export type AiProviderId =
  | "dunmo"
  | "korvo"
  | "anthropic"
  | "gemini"
  | "deepseek"
  | "openai"
  | "kimi"
  | "glm"
  | "qwen"
  | "doubao"
  | "minimax"
  | "xai"
  | "mistral"
  | "openrouter"
  | "custom";

export interface AiProviderConfig {
  apiKey: string;
  /** Absent where a stored entry has none. */
  model?: string;
  /** Takes the place of the provider's own root. */
  baseUrl?: string;
}

export interface AiSettings {
  provider: AiProviderId;
  providers: Record<AiProviderId, AiProviderConfig>;
  /** Web and image search; only false turns them off. */
  cloudToolsEnabled?: boolean;
}

export interface AiImage {
  mime: string;
  base64: string;
}

export interface AiToolSpec {
  name: string;
  description: string;
  /** A JSON schema. */
  inputSchema: Record<string, unknown>;
}

export interface AiToolCall {
  id: string;
  name: string;
  input: Record<string, unknown>;
  /** Why the arguments could not be read; `input` is empty then. */
  inputError?: string;
  /** The output limit cut the arguments. */
  truncated?: true;
}

export interface AiToolResult {
  id: string;
  name: string;
  output: string;
  isError?: boolean;
}

export type AiChatMessage =
  | { role: "user"; text: string; images?: AiImage[] }
  | { role: "assistant"; text: string; toolCalls?: AiToolCall[]; reasoning?: string }
  | { role: "tool"; results: AiToolResult[] };

export interface AiStreamRequest {
  requestId: string;
  settings: AiSettings;
  system: string;
  messages: AiChatMessage[];
  tools?: AiToolSpec[];
  maxTokens?: number;
}

/** A piece of a turn. Exactly one "done" or "error" ends it. */
export type AiStreamPiece =
  | { type: "delta" | "reasoning"; text: string }
  | { type: "tool-call"; toolCall: AiToolCall }
  | { type: "tool-input"; name: string }
  | { type: "tool-input-delta"; name: string; text: string }
  | { type: "ping" }
  | { type: "done"; stopReason?: string }
  | { type: "error"; error: string; errorCode?: "timeout" | "credits" | "network" };
export type AiStreamChunk = AiStreamPiece & { requestId: string };

export interface AiChatRequest {
  settings: AiSettings;
  system: string;
  user: string;
}
export type AiOnceResult = { ok: true; content: string } | { ok: false; error: string };

export interface AccountStatus {
  loggedIn: boolean;
  email?: string | null;
  plan?: string;
  tokensRemaining?: number;
}

interface SearchOutcome {
  method: "gateway" | "disabled" | "error";
  error?: string;
}
export interface WebSearchResult extends SearchOutcome {
  results: { title: string; url: string; snippet: string }[];
  answer?: string;
}
export interface FoundImage {
  title: string;
  imageUrl: string;
  sourceUrl: string;
  /** The source's name or host. */
  source: string;
  width?: number;
  height?: number;
}
export interface ImageSearchResult extends SearchOutcome {
  images: FoundImage[];
}

declare module "../define.ts" {
  interface Requests {
    /** `provider` is the one in force: the gateway, where the chosen one lacks something. */
    "ai:get-settings": () => AiSettings;
    "ai:set-settings": (settings: AiSettings) => void;
    "ai:account-status": (withDetails?: boolean) => AccountStatus;
    "ai:account-login": () => boolean;
    /** Answered when the turn has ended; its pieces arrive as "ai:stream-chunk". */
    "ai:stream": (request: AiStreamRequest) => void;
    "ai:stream-cancel": (requestId: string) => void;
    "ai:web-search": (query: string, maximum?: number) => WebSearchResult;
    "ai:image-search": (query: string, maximum?: number) => ImageSearchResult;
    "ai:fetch-image": (url: string) => AiImage | null;
    "ai:chat": (request: AiChatRequest) => AiOnceResult;
  }
  interface Events {
    "ai:stream-chunk": (chunk: AiStreamChunk) => void;
  }
}

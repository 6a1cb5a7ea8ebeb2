import type {
  AiChatMessage,
  AiOnceResult,
  AiProviderConfig,
  AiToolCall,
  AiToolSpec,
} from "../../../../bridge/records/ai.ts";
import type { ProviderEndpoint } from "../providers.ts";
import type { AiRequestGuard } from "./guard.ts";

/** Called in the order in which the reply arrives. */
export interface AiStreamCallbacks {
  readonly signal: AbortSignal;
  onDelta(text: string): void;
  onReasoningDelta?(text: string): void;
  onToolCall(call: AiToolCall): void;
  /** A call's arguments begin to arrive. */
  onToolInput?(name: string): void;
  onToolInputDelta?(name: string, piece: string): void;
  /** Bytes have arrived. */
  onActivity?(): void;
  onStopReason?(reason: string): void;
}

/** What a model is asked in one streamed turn. */
export interface AiTurn {
  readonly system: string;
  readonly messages: readonly AiChatMessage[];
  readonly tools: readonly AiToolSpec[];
  readonly maxTokens: number;
}

/** Whom a request goes to, and what watches it. */
export interface Connection {
  readonly config: AiProviderConfig;
  readonly endpoint: ProviderEndpoint;
  readonly guard: AiRequestGuard;
}

/** One wire protocol. */
export interface Protocol {
  stream(connection: Connection, turn: AiTurn, callbacks: AiStreamCallbacks): Promise<void>;
  once(connection: Connection, system: string, question: string): Promise<AiOnceResult>;
}

/** Stands for an earlier turn that said nothing: providers refuse empty messages. */
export const NO_CONTENT = "(no content)";
export const TEMPERATURE = 0.3;

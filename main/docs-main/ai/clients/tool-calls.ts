import { randomUUID } from "node:crypto";
import type { AiToolCall } from "../../../../bridge/records/ai.ts";
import { errorMessage, recordOf, stringOf, tryParseJson } from "../../../common/loose-values.ts";
import type { AiStreamCallbacks } from "./contract.ts";

/** A call whose arguments are still arriving. */
export interface ToolSlot {
  id: string;
  name: string;
  json: string;
}

/** The provider's id of a call, or one of our own. */
export function callId(given: unknown): string {
  return stringOf(given) || randomUUID();
}

export function addArguments(slot: ToolSlot, piece: string, callbacks: AiStreamCallbacks): void {
  if (!piece) return;
  if (!slot.json && slot.name) callbacks.onToolInput?.(slot.name);
  callbacks.onToolInputDelta?.(slot.name, piece);
  slot.json += piece;
}

export function finishedCall({ id, name, json }: ToolSlot): AiToolCall {
  return { id, name, ...parseToolInput(json) };
}

/** Hands calls on in their order. When the output limit ended the reply, it cut the last of them. */
export function deliverCalls(
  calls: readonly AiToolCall[],
  lastIsCut: boolean,
  callbacks: AiStreamCallbacks,
): void {
  for (const call of calls) {
    callbacks.onToolCall(lastIsCut && call === calls.at(-1) ? { ...call, truncated: true } : call);
  }
}

/** The arguments of a call, mended where that is possible. */
export function parseToolInput(json: string): Pick<AiToolCall, "input" | "inputError"> {
  if (!json.trim()) return { input: {} };
  try {
    return { input: recordOf(JSON.parse(json)) };
  } catch (error) {
    const mended = tryParseJson(repairToolJson(json));
    if (mended !== undefined) return { input: recordOf(mended) };
    return { input: {}, inputError: `${errorMessage(error)}; raw: ${json.slice(0, 500)}` };
  }
}

/** Escapes the quotes that models leave bare inside a string: only one before `, } ] :` or the end closes it. */
function repairToolJson(json: string): string {
  const closes = /[ \n\r\t]*(?:[,}\]:]|$)/y;
  let inString = false;
  return json.replace(/\\.|"/gs, (found, at: number) => {
    if (found !== '"') return found;
    closes.lastIndex = at + 1;
    if (inString && !closes.test(json)) return '\\"';
    inString = !inString;
    return found;
  });
}

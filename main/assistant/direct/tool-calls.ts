import { TOOL_DEFINITIONS } from "../tools/index.ts";

/** A tool that the model wants run. */
export interface PendingToolCall {
  id: string;
  ten: string;
  /** A JSON text. */
  thamSo: string;
}

/** Adds one piece of a streamed tool call to the calls that arrive. */
export function mergeToolCallDelta(calls: Map<number, PendingToolCall>, delta: unknown): void {
  const piece = (delta ?? {}) as {
    index?: unknown;
    id?: unknown;
    function?: { name?: unknown; arguments?: unknown };
  };
  const index = typeof piece.index === "number" ? piece.index : 0;
  const call = calls.get(index) ?? { id: "", ten: "", thamSo: "" };
  calls.set(index, call);
  if (typeof piece.id === "string" && piece.id) call.id = piece.id;
  const name = piece.function?.name;
  if (typeof name === "string" && name) call.ten = name;
  if (typeof piece.function?.arguments === "string") call.thamSo += piece.function.arguments;
}

/** The calls of a finished reply, each with an id. */
export function collectToolCalls(
  calls: ReadonlyMap<number, PendingToolCall>,
  pass: number,
): PendingToolCall[] {
  return [...calls]
    .filter(([, call]) => call.ten)
    .map(([index, call]) => ({ ...call, id: call.id || `tc_${pass}_${index}` }));
}

/* Some models write their calls into the text, with marks that vary: <｜DSML｜invoke name="…">. */
const bars = "(?:[|｜]+\\s*)?";
const mark = (slash: string) => `<\\s*${slash}${bars}DSMLL?\\s*${bars}`;
const openingCall = new RegExp(`${mark("")}invoke\\s+name="([^"]+)"\\s*>`, "gi");
const closingCall = new RegExp(`${mark("/\\s*")}invoke\\s*>`, "i");
const parameter = new RegExp(
  `${mark("")}parameter\\s+name="([^"]+)"[^>]*>([\\s\\S]*?)${mark("/\\s*")}parameter\\s*>`,
  "gi",
);
const toolNames = new Set(TOOL_DEFINITIONS.map(tool => tool.function.name));

/** The calls of known tools that a reply's text holds as markup. Their arguments are all texts. */
export function extractDsmlToolCalls(text: string, pass: number): PendingToolCall[] {
  if (!text.includes("invoke") && !text.includes("DSML")) return [];
  const calls: PendingToolCall[] = [];
  for (const opening of text.matchAll(openingCall)) {
    const ten = opening[1] ?? "";
    if (!toolNames.has(ten)) continue;
    const rest = text.slice(opening.index + opening[0].length);
    const body = rest.slice(0, closingCall.exec(rest)?.index);
    const args = Object.fromEntries(
      body.matchAll(parameter).map(([, name, value]) => [name, value?.trim()]),
    );
    calls.push({ id: `dsml_${pass}_${calls.length}`, ten, thamSo: JSON.stringify(args) });
  }
  return calls;
}

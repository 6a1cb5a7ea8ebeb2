/** Offering tools to a model, and running what it calls. */
import { z } from "zod";
import type { AiToolCall, AiToolResult, AiToolSpec } from "../../../../bridge/records/ai.ts";
import { errorMessage } from "../../../../main/common/loose-values.ts";
import type { AgentTool } from "./definition.ts";

/** A longer result would crowd the conversation out of the model's memory. */
const MAX_OUTPUT_CHARS = 60_000;

export function specOf({ name, description, input }: AgentTool): AiToolSpec {
  // This dialect is the one that every provider takes.
  const inputSchema = isZod(input)
    ? z.toJSONSchema(input, { target: "openapi-3.0", io: "input" })
    : input;
  return { name, description, inputSchema: { ...inputSchema } };
}

/** Never fails: what went wrong is a result, from which the model can learn. */
export async function runTool(
  tool: AgentTool | undefined,
  call: AiToolCall,
): Promise<AiToolResult> {
  const { id, name } = call;
  try {
    if (!tool) throw new Error(`There is no tool ${name}.`);
    const value = (await tool.run(argumentsOf(call, tool))) ?? "Done.";
    return {
      id,
      name,
      output: shortened(typeof value === "string" ? value : JSON.stringify(value)),
    };
  } catch (error) {
    return { id, name, output: errorMessage(error), isError: true };
  }
}

function argumentsOf({ input, inputError, truncated }: AiToolCall, tool: AgentTool) {
  if (truncated) throw new Error("The output limit cut this call. Do it in smaller steps.");
  if (inputError) throw new Error(`The arguments are not valid JSON: ${inputError}`);
  if (!isZod(tool.input)) return input;
  const checked = tool.input.safeParse(input);
  if (!checked.success) throw new Error(z.prettifyError(checked.error));
  return checked.data;
}

function isZod(input: AgentTool["input"]): input is z.ZodType<Record<string, unknown>> {
  return input instanceof z.ZodType;
}

function shortened(output: string): string {
  if (output.length <= MAX_OUTPUT_CHARS) return output;
  return `${output.slice(0, MAX_OUTPUT_CHARS)}\n[Cut here. Ask for less at a time.]`;
}

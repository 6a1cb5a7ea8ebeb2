/** Offering tools to a model, and running what it calls. */
import { z } from "zod";
import type { AiToolCall, AiToolResult, AiToolSpec } from "../../../../bridge/records/ai.ts";
import { errorMessage, recordOf, recordsOf } from "../../../../main/common/loose-values.ts";
import type { AgentTool } from "./definition.ts";

/** A longer result would crowd the conversation out of the model's memory. */
const MAX_OUTPUT_CHARS = 60_000;

/** What a model is told of a tool. */
export function specOf({ name, description, input }: AgentTool): AiToolSpec {
  const schema = isZod(input) ? z.toJSONSchema(input, { io: "input" }) : input;
  return { name, description, inputSchema: plain(schema) };
}

/**
 * A schema in the few words that every provider takes: some refuse a request over any other. Nothing is lost, since a
 * tool checks its arguments itself. Of several forms the model is promised one, and told of the others.
 */
function plain(schema: Readonly<Record<string, unknown>>): Record<string, unknown> {
  const { type, properties, required, items, description } = schema;
  const anyOf = Array.isArray(type) ? type.map(one => ({ type: one })) : schema.anyOf;
  const values = schema.enum ?? ("const" in schema ? [schema.const] : undefined);
  if (anyOf) {
    const forms = recordsOf(anyOf).map(plain);
    const chosen = forms.find(form => form.type === "string" && !form.enum) ?? forms[0];
    const others = `One of ${forms.map(form => JSON.stringify(form)).join(", ")}`;
    return { ...chosen, description: description ? `${description} ${others}` : others };
  }
  return {
    ...(type !== undefined && { type }),
    ...(description !== undefined && { description }),
    ...(values !== undefined && { enum: values }),
    ...(properties !== undefined && {
      properties: Object.fromEntries(
        Object.entries(recordOf(properties)).map(([name, inner]) => [name, plain(recordOf(inner))]),
      ),
    }),
    ...(required !== undefined && { required }),
    ...(items !== undefined && { items: plain(recordOf(items)) }),
  };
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

import type { z } from "zod";

/** All that a page says of its agent. It may be made anew whenever the page is drawn: the latest one is used. */
export interface AgentDefinition {
  /** What the document is, and how its tools are best used. */
  readonly system: string;
  readonly tools: readonly AgentTool[];
  /** Called with every question, before the model reads it: what the user means is what she has before her then. */
  begin?(): void;
  /** Shows a place that an answer links to: a block or page number, or the whole link. */
  navigate?(target: number | string): unknown;
}

/** Something that the model can do with the document. One that changes it does so whole, as one step of undo. */
export interface AgentTool<Input = Record<string, unknown>> {
  readonly name: string;
  /** What the user reads in the conversation while it runs; its name when absent. */
  readonly label?: string;
  /** What the model reads. */
  readonly description: string;
  /** A zod schema, by which the arguments are checked; or a JSON schema, and `run` checks them. */
  readonly input: z.ZodType<Input> | Readonly<Record<string, unknown>>;
  /** Gives the model a text, or a value that travels as JSON. What it throws the model is told, to try again. */
  run(input: Input): unknown;
}

/** A tool whose `run` knows the types of its arguments. */
export function agentTool<Input extends Record<string, unknown>>(
  tool: AgentTool<Input> & { readonly input: z.ZodType<Input> },
): AgentTool {
  return tool as AgentTool;
}

import { expect, test } from "vitest";
import { z } from "zod";
import { specOf } from "./tools.ts";

test("a model is told of arguments in the words that every provider takes", () => {
  const input = z.object({
    rows: z.array(z.array(z.union([z.string(), z.number(), z.null()]))).min(1),
    size: z.number().positive().max(9).optional().describe("In points."),
    look: z.strictObject({ kind: z.literal("bar"), more: z.record(z.string(), z.boolean()) }),
  });
  const tool = { name: "draw", description: "Draws.", input, run: () => undefined };
  const forms = 'One of {"type":"string"}, {"type":"number"}, {"type":"null"}';
  expect(specOf(tool).inputSchema).toEqual({
    type: "object",
    properties: {
      rows: {
        type: "array",
        items: { type: "array", items: { type: "string", description: forms } },
      },
      size: { type: "number", description: "In points." },
      look: {
        type: "object",
        properties: { kind: { type: "string", enum: ["bar"] }, more: { type: "object" } },
        required: ["kind", "more"],
      },
    },
    required: ["rows", "look"],
  });
});

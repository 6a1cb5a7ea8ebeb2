import { failureText } from "../../common/http.ts";
import { recordOf } from "../../common/loose-values.ts";
import { createOfficeFile, personalLibrary } from "./computer.ts";
import { driveSearch, listLibrary, readDocument } from "./drive.ts";
import { notesTools } from "./notes.ts";
import { searchKnowledge, webSearchTool } from "./search.ts";
import {
  type AssistantTool,
  failed,
  type ToolArgs,
  type ToolEnvironment,
  type ToolResult,
} from "./tool.ts";

const tools: readonly AssistantTool[] = [
  ...notesTools,
  listLibrary,
  searchKnowledge,
  driveSearch,
  readDocument,
  personalLibrary,
  webSearchTool,
  createOfficeFile,
];
const toolByName = new Map(tools.map(tool => [tool.name, tool]));

/** A tool as the model is told of it. */
export interface ToolDefinition {
  readonly type: "function";
  readonly function: {
    readonly name: string;
    readonly description: string;
    readonly parameters: {
      readonly type: "object";
      readonly properties: AssistantTool["properties"];
      readonly required?: readonly string[];
    };
  };
}

export const TOOL_DEFINITIONS: readonly ToolDefinition[] = tools.map(
  ({ name, description, properties, required }) => ({
    type: "function",
    function: {
      name,
      description,
      parameters: { type: "object", properties, ...(required ? { required } : {}) },
    },
  }),
);

/** What the user reads while a tool runs; the name itself for an unknown one. */
export function toolLabel(name: string): string {
  return toolByName.get(name)?.label ?? name;
}

/** Runs a tool by name. Whatever goes wrong is a result, so that the model can say it. */
export async function runTool(
  name: string,
  args: unknown,
  environment: ToolEnvironment,
): Promise<ToolResult> {
  const display = toolLabel(name);
  const tool = toolByName.get(name);
  if (!tool) {
    const reason = `Không có công cụ tên "${name}"`;
    return { display, ...failed(reason, `${reason}.`) };
  }
  try {
    return { display, ...(await tool.run(parseToolArgs(args), environment)) };
  } catch (error) {
    const reason = failureText(error);
    return { display, ...failed(`Lỗi: ${reason}`, reason) };
  }
}

/** A tool's arguments, which models write as a record or as its JSON text. */
export function parseToolArgs(value: unknown): ToolArgs {
  if (typeof value !== "string") return recordOf(value);
  try {
    return recordOf(JSON.parse(value));
  } catch {
    return {};
  }
}

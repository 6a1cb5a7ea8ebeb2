/*
 * Gives the model a web search and a picture search, both run by the host. Each result passes
 * through found, so a failed search is thrown instead of returned.
 */
import { z } from "zod";
import { errorOf } from "../../../../main/common/failures.ts";
import { agentTool } from "./definition.ts";
import { host } from "./host.ts";
import { texts } from "./texts.ts";
import { notePicture } from "./web-pictures.ts";

/**
 * An empty query is refused, but a single blank passes.
 */
const input = z.object({ query: z.string().min(1) });

/** What every agent may use, unless the user has turned the searches off. */
export const searchTools = [
  agentTool({
    name: "web_search",
    label: texts.webSearch,
    description: "Searches the web, for news, rules in force and figures that change.",
    input,
    run: async ({ query }) => found(await host.ai.webSearch(query)),
  }),
  agentTool({
    name: "image_search",
    label: texts.imageSearch,
    description: "Finds pictures on the web and gives their addresses.",
    input,
    async run({ query }) {
      const result = found(await host.ai.imageSearch(query));
      // Only addresses from a successful search are noted, before the model gets to see them.
      for (const { imageUrl } of result.images) notePicture(imageUrl);
      return result;
    },
  }),
];

/**
 * An empty error text counts as no error.
 */
function found<Result extends { error?: string }>(result: Result): Result {
  if (result.error) throw errorOf(result);
  return result;
}

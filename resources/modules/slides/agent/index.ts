/*
 * Puts together the agent of the open deck: its system prompt, two reading tools, the editing and
 * drawing tools, and what happens when a slide link is followed. Both readers wait for the user's
 * draft to be sent before they describe anything. read_deck also records the slide order, and the
 * numbers that read_slide and navigate receive later are resolved against that record.
 */
import { z } from "zod";
import { type AgentDefinition, agentTool, say } from "../../common/index.ts";
import { sendDraft } from "../deck/draft.ts";
import { goTo } from "../deck/edit.ts";
import { describeDeck, describeSlide } from "./describe.ts";
import { editTools } from "./edit-tools.ts";
import { pageTools } from "./page-tools.ts";
import { placeOf } from "./slide-numbers.ts";

const system = `The document is a presentation. Tools count slides from 0; the user counts them from 1.
Begin with read_deck, and read a slide before you change it. Change what stands with apply_ops or edit_slide, which keep the deck's design; draw new slides with generate_deck, in the colours and fonts of those that stand.
Put all changes that belong together into one call: each call is one step of the user's undo.
Texts read as they show, with the numbers of lists, 10⁵ for a raised 5 and ~~words struck out~~, and are written alike. ⟦…⟧ stands for what is no text, such as an equation in LaTeX; none of it can be written.
To point at a slide in your answer, link to its index: [Slide 3](docnav://block/2).`;

const label = say("Đọc bài trình chiếu", "Reading the slides");

/** The agent of the open deck. */
export const deckAgent: AgentDefinition = {
  system,
  tools: [
    agentTool({
      name: "read_deck",
      label,
      description:
        "Lists the slides with the beginning of their text, their size, and where the user is.",
      input: z.object({}),
      run: () => sendDraft().then(describeDeck),
    }),
    agentTool({
      name: "read_slide",
      label,
      description:
        "Gives a slide's elements from back to front, with ids, boxes (x, y, w, h) and text; and its notes.",
      input: z.object({ slideIndex: z.int().min(0) }),
      // placeOf runs only once the draft is sent, so the number is resolved against the order of
      // that moment.
      run: ({ slideIndex }) => sendDraft().then(() => describeSlide(placeOf(slideIndex))),
    }),
    ...editTools,
    ...pageTools,
  ],
  // Targets other than numbers give false. After a reading of a, b, c, a link to 2 leads to place
  // 0 once c stands first.
  navigate: target => typeof target === "number" && goTo(placeOf(target)),
};

/** What the document's agent can do: read, mark, correct, and lead to a page. It changes nothing on the disk. */
import { z } from "zod";
import { type AgentDefinition, agentTool } from "../common/index.ts";
import { canEdit, put, state, withEdits } from "./editor.ts";
import { cssFont, plainText, type Text, widthOf } from "./edits/items.ts";
import { markupOf, noteAt } from "./edits/marks.ts";
import { showPage } from "./edits/pages.ts";
import { placesOf, type Stretch, textsWith } from "./edits/quotes.ts";
import { requestOf } from "./edits/request.ts";
import { checked, textOfLine } from "./edits/text.ts";
import { allTried } from "./edits/trials.ts";
import { pointOn, quadOf } from "./reader/lines.ts";
import { tavri } from "./tavri.ts";
import { texts } from "./texts.ts";

const mostPagesAtOnce = 20;
/**
 * The agent counts pages from 1, while showPage and the order of pages count from 0, hence the
 * subtractions below.
 */
const page = z.int().min(1).describe("The page's number, from 1");
/**
 * Trimmed before its length is checked, so a quote of mere blanks is refused.
 */
const quote = z.string().trim().min(1).describe("Words exactly as read_pages gave them");

const system = `You help a teacher with the PDF that is open beside this conversation. Answer in the user's language.
Read pages before you speak of them: ⟦…⟧ stands for what is no text, and ~~words~~ are struck out. Your marks and corrections stay unsaved, and the user can undo them.
A PDF does not reflow: keep a correction about as long as what it replaces. Link to a page as [trang 3](pdfnav://page/3).`;

const tools = [
  agentTool({
    name: "read_pages",
    label: texts.agentReads,
    description: `What up to ${mostPagesAtOnce} pages show, line by line, and how many pages there are.`,
    input: z.object({ from: page.default(1), to: page.optional() }),
    // Without an end, infinity loses against the limit below, and the agent gets as many pages as
    // one call allows.
    async run({ from, to = Number.POSITIVE_INFINITY }) {
      const { path, reader, edits, password } = state;
      if (!path || !reader) throw new Error("The document is not open.");
      // The unsaved edits go along, so that the agent reads the document with its own corrections
      // in it.
      const request = await requestOf(edits, reader, () => tavri.document.fills(path));
      // From 5 without an end, last is 5 + 20 - 1 = 24. The call then gets 4 and 24: the start as
      // an index from 0, the end still as the number of the last page.
      const last = Math.min(to, from + mostPagesAtOnce - 1);
      const told = await tavri.text.read({
        path,
        password,
        edits: request,
        from: from - 1,
        to: last,
      });
      // A page without text is still named, so that the agent does not take it for one that was
      // left out.
      const pages = told.texts.map(
        (text, index) => `[Page ${from + index}]\n${text || "(no text)"}`,
      );
      return [`The document has ${told.count} pages.`, ...pages].join("\n");
    },
  }),
  agentTool({
    name: "mark_text",
    label: texts.agentMarks,
    description:
      "Highlights, underlines or strikes out the first place of some words on a page, and may pin a note beside them.",
    input: z.object({
      page,
      text: quote,
      type: z.enum(["highlight", "underline", "strikeout"]).default("highlight"),
      note: z.string().optional(),
    }),
    async run({ page, text, type, note }) {
      // A place is a list of stretches, as words may run over several lines. Only the first place
      // is taken; the empty default lets a quote that is not found reach the error below.
      const [stretches = []] = placesOf(await editableLinesOn(page), text);
      const [first] = stretches;
      if (!first) throw new Error(`Page ${page} does not have these words.`);
      const { pageIndex, size } = first.line;
      // One mark covers the whole place, with one quad for each stretch.
      const markup = markupOf(
        type,
        pageIndex,
        stretches.map(stretch => quadOf(stretch.line, ...reachOf(stretch))),
      );
      // The note is awaited before put is called, so if making it fails, the mark is not put
      // either.
      put(
        markup,
        ...(note
          ? [await noteAt(pointOn(first.line, reachOf(first)[1], size + 18), pageIndex, note)]
          : []),
      );
    },
  }),
  agentTool({
    name: "replace_text",
    label: texts.agentCorrects,
    description:
      "Replaces words that stand within one line of a page. They must occur only once on it, unless `all` is set.",
    input: z.object({ page, oldText: quote, newText: z.string(), all: z.boolean().default(false) }),
    async run({ page, oldText, newText, all }) {
      const places = placesOf(await editableLinesOn(page), oldText);
      if (!places.length) throw new Error(`Page ${page} does not have these words.`);
      // Words that occur more than once are refused, since the agent may have meant another place
      // than the first.
      if (places.length > 1 && !all)
        throw new Error(`They occur ${places.length} times: quote more words, or set all.`);
      // Without a result nothing has been put yet, so the page stays untouched and the agent can
      // quote again.
      const corrected = textsWith(places, newText);
      if (!corrected)
        throw new Error("These words run over several lines, or over powers: quote fewer.");
      // One copy for each line that changes, with its new text; the items that were found are not
      // altered.
      const lines = Array.from(corrected, ([line, text]) => ({ ...line, text: plainText(text) }));
      // All lines are checked before the first is put: if one check fails, none of them changes.
      put(...(await Promise.all(lines.map(checked))));
      // The trials concern what has just been put, so the agent hears of success only after they
      // have passed.
      if (!(await allTried()))
        throw new Error("The page would not stay as it looks, so its text was left as it was.");
      // Counts places, not lines: two on the same line are told as 2.
      return `Replaced in ${places.length} places.`;
    },
  }),
  agentTool({
    name: "go_to_page",
    label: texts.goToPage,
    description: "Brings a page into the user's view.",
    input: z.object({ page }),
    async run({ page }) {
      // Called for its check alone: it throws for a page that does not exist, before the view
      // moves.
      await linesOn(page);
      showPage(page - 1);
    },
  }),
];

export const agent: AgentDefinition = {
  system,
  tools,
  // A link to page 3 calls showPage with 2.
  navigate: target => showPage(Number(target) - 1),
};

/** With the changes that are not saved yet. */
async function linesOn(number: number): Promise<Text[]> {
  // The number is a position in the present order of pages, and the entry there is the index by
  // which the reader knows the page. Past the end it is undefined, which gives the error below.
  const index = state.edits.order[number - 1];
  if (index === undefined || !state.reader) throw new Error(`There is no page ${number}.`);
  const lines = await (await state.reader.page(index)).lines();
  const items = withEdits(
    lines.map((line, i) => textOfLine(line, index, i)),
    index,
  );
  // Deleted lines and items that are no text are left out, so a quote cannot match them.
  return items.filter((item): item is Text => item.is === "text" && !item.isDeleted);
}

/**
 * Throws at once instead of returning a rejected promise; the tools call it within async
 * functions, where both come to the same.
 */
function editableLinesOn(number: number): Promise<Text[]> {
  if (!canEdit())
    throw new Error("The document cannot be changed: it is protected, or being saved.");
  return linesOn(number);
}

/** How far along their line the words of a stretch reach. A font like theirs tells the shares of the whole. */
function reachOf({ line, from, to }: Stretch): [from: number, to: number] {
  // Normalizing joins a letter and its separate accent where one character exists for both, so
  // that a cut does not part them.
  const text = line.text.normalize();
  const measure = (end: number) => widthOf(text.slice(0, end), cssFont(line));
  // If the font here measures 80 for a line that is 100 wide in the document, the scale is 1.25,
  // and words measured from 20 to 40 reach from 25 to 50. A line whose text has changed has no
  // such width to compare with and keeps 1.
  const scale = line.old?.text === line.text ? line.old.width / measure(text.length) : 1;
  return [measure(from) * scale, measure(to) * scale];
}

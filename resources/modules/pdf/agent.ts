/** What the document's agent can do: read, mark, correct, and lead to a page. It changes nothing on the disk. */
import { z } from "zod";
import { type AgentDefinition, agentTool } from "../common/index.ts";
import { canEdit, put, state, withEdits } from "./editor.ts";
import { cssFont, plainText, type Text, widthOf } from "./edits/items.ts";
import { markupOf, noteAt } from "./edits/marks.ts";
import { showPage } from "./edits/pages.ts";
import { checked, textOfLine } from "./edits/text.ts";
import { allTried } from "./edits/trials.ts";
import { pointOn, quadOf } from "./reader/lines.ts";
import { texts } from "./texts.ts";

const mostPagesAtOnce = 20;
const page = z.int().min(1).describe("The page's number, from 1");
const quote = z.string().trim().min(1).describe("Words exactly as read_pages gave them");

const system = `You help a teacher with the PDF that is open beside this conversation. Answer in the user's language.
Read pages before you speak of them. Your marks and corrections stay unsaved, and the user can undo them.
A PDF does not reflow: keep a correction about as long as what it replaces. Link to a page as [trang 3](pdfnav://page/3).`;

const tools = [
  agentTool({
    name: "read_pages",
    label: texts.agentReads,
    description: `The text of up to ${mostPagesAtOnce} pages, line by line, and how many pages there are.`,
    input: z.object({ from: page.default(1), to: page.optional() }),
    async run({ from, to = Number.POSITIVE_INFINITY }) {
      const count = state.edits.order.length;
      const parts = [`The document has ${count} pages.`];
      for (let number = from; number <= Math.min(to, count, from + mostPagesAtOnce - 1); number++) {
        const lines = (await linesOn(number)).map(line => line.text.normalize());
        parts.push(`[Page ${number}]`, lines.join("\n") || "(no text: it may be a scan)");
      }
      return parts.join("\n");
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
      const stretches = stretchesOf(await editableLinesOn(page), text);
      const [first] = stretches;
      if (!first) throw new Error(`Page ${page} does not have these words.`);
      const { pageIndex, size } = first.line;
      const markup = markupOf(
        type,
        pageIndex,
        stretches.map(({ line, from, to }) => quadOf(line, from, to)),
      );
      put(
        markup,
        ...(note ? [await noteAt(pointOn(first.line, first.to, size + 18), pageIndex, note)] : []),
      );
    },
  }),
  agentTool({
    name: "replace_text",
    label: texts.agentCorrects,
    description:
      "Replaces words that stand within one line of a page. They must occur only once there, unless `all` is set.",
    input: z.object({ page, oldText: quote, newText: z.string(), all: z.boolean().default(false) }),
    async run({ page, oldText, newText, all }) {
      const parts = (line: Text) => line.text.normalize().split(oldText.normalize());
      const lines = (await editableLinesOn(page)).filter(line => parts(line).length > 1);
      const places = lines.reduce((sum, line) => sum + parts(line).length - 1, 0);
      if (!places) throw new Error(`No line of page ${page} has these words.`);
      if (places > 1 && !all)
        throw new Error(`They occur ${places} times: quote more words, or set all.`);
      put(
        ...(await Promise.all(
          lines.map(line => checked({ ...line, text: plainText(parts(line).join(newText)) })),
        )),
      );
      if (!(await allTried()))
        throw new Error("The page would not stay as it looks, so its text was left as it was.");
      return `Replaced in ${places} places.`;
    },
  }),
  agentTool({
    name: "go_to_page",
    label: texts.goToPage,
    description: "Brings a page into the user's view.",
    input: z.object({ page }),
    async run({ page }) {
      await linesOn(page);
      showPage(page - 1);
    },
  }),
];

export const agent: AgentDefinition = {
  system,
  tools,
  navigate: target => showPage(Number(target) - 1),
};

/** With the changes that are not saved yet. */
async function linesOn(number: number): Promise<Text[]> {
  const index = state.edits.order[number - 1];
  if (index === undefined || !state.reader) throw new Error(`There is no page ${number}.`);
  const lines = await (await state.reader.page(index)).lines();
  const items = withEdits(
    lines.map((line, i) => textOfLine(line, index, i)),
    index,
  );
  return items.filter((item): item is Text => item.is === "text" && !item.isDeleted);
}

function editableLinesOn(number: number): Promise<Text[]> {
  if (!canEdit())
    throw new Error("The document cannot be changed: it is protected, or being saved.");
  return linesOn(number);
}

/** Where words stand on their lines. The reader knows only whole lines, so a font like theirs tells the shares. */
function stretchesOf(lines: readonly Text[], words: string) {
  const plain = (text: string) => text.normalize().replace(/\s+/g, " ");
  const start = lines
    .map(line => plain(line.text))
    .join(" ")
    .indexOf(plain(words));
  let next = 0;
  return lines.flatMap(line => {
    const text = plain(line.text);
    const [from, to] = [start - next, start + plain(words).length - next];
    next += text.length + 1;
    if (start < 0 || to <= 0 || from >= text.length) return [];
    const measure = (end: number) => widthOf(text.slice(0, Math.max(end, 0)), cssFont(line));
    const scale = line.old?.text === line.text ? line.old.width / measure(text.length) : 1;
    return { line, from: measure(from) * scale, to: measure(to) * scale };
  });
}

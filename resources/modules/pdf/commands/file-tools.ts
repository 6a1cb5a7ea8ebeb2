/**
 * The commands that work on the whole file. What changes it works on the file as it lies on the disk, and unsaved work
 * is saved before. What makes another file leaves this one alone.
 */
import type {
  Converted,
  ConvertResult,
  PagesMoved,
  PdfChoice,
} from "../../../../bridge/records/pdf.ts";
import {
  type Command,
  command,
  commonTexts,
  type Entry,
  field,
  filled,
  notices,
  type Saving,
  titleOf,
  worded,
} from "../../common/index.ts";
import { canEdit, isDirty, state } from "../editor.ts";
import { finishTyping } from "../edits/typing.ts";
import { outcomeOf, rewriting } from "../file.ts";
import { tavri } from "../tavri.ts";
import { texts } from "../texts.ts";
import { pagesIn } from "./page-range.ts";
import { type ShownFile, withShownFile } from "./shown-file.ts";

const { pages: tools } = tavri;
/**
 * A point is 1/72 inch and an inch is 25.4 mm, so one millimetre is about 2.83 points.
 */
const pointsPerMm = 72 / 25.4;
/**
 * Width and height in millimetres, the short side first. The landscape choice relies on this order
 * when it swaps them.
 */
const papers = { A3: [297, 420], A4: [210, 297], A5: [148, 210], Letter: [215.9, 279.4] } as const;

/**
 * Counts the pages in the edited order, so unsaved deletions and insertions already count here.
 */
const count = () => state.edits.order.length;
/**
 * Shows pages counted from 1, while `state.current` counts from 0. With `all` and 12 pages the
 * field starts as "1-12".
 */
const pagesField = (all = false) =>
  field.text(texts.whichPages, all ? `1-${count()}` : String(state.current + 1), {
    required: true,
    hint: texts.pagesHint,
  });
/**
 * 0 is allowed and means before the first page: the callers subtract 1, so 0 becomes the index -1
 * and 3 becomes 2.
 */
const afterField = () =>
  field.number(texts.afterPage, state.current + 1, { min: 0, max: count(), hint: texts.atOnce });
const ownName = () => titleOf(state.path ?? "");
const named = (ending: string) => filled(ending, ownName());

/**
 * Gives indices from 0, in the order typed. One page out of range rejects the whole text, and the
 * thrown message names the highest page allowed. The commands call it inside their tool callbacks,
 * so the count is taken after typing has ended.
 */
function pagesOf(text: string): number[] {
  const pages = pagesIn(text, count());
  if (!pages) throw worded(filled(texts.badPages, count()));
  return pages;
}

/** Runs a tool that makes other files, and tells where they are. */
async function making(
  make: (
    file: ShownFile,
  ) => Promise<
    PdfChoice<({ savedPath: string } | { savedDir: string }) & PagesMoved> | ConvertResult
  >,
) {
  // Typing is ended and unsaved edits are put into a copy before `make` runs. No reply means that
  // this failed, and the user already knows.
  const reply = await notices.during(texts.working, () => withShownFile(make));
  const made = reply && outcomeOf(reply);
  if (!made) return;
  // A tool that makes one file answers with `savedPath`, one that fills a folder with `savedDir`.
  const told = filled(commonTexts.exported, "savedPath" in made ? made.savedPath : made.savedDir);
  // The key `unsureTables` marks the result of a conversion; the page tools answer with
  // `undrawnFields` instead.
  const doubts = "unsureTables" in made ? doubtsOf(made) : undrawnIn(made);
  // With doubts, the place of the file and the doubts go into one notice, so the user still learns
  // where the file is.
  if (doubts.length) notices.problem([told, ...doubts].join(". "));
  else notices.done(told);
}

/**
 * Each list that has entries becomes one sentence. Tables 2 and 5 in doubt and no lost figures
 * give a single text with "2, 5" in it.
 */
function doubtsOf({ unsureTables, lostFigures }: Converted): string[] {
  return [
    ...(unsureTables.length ? [filled(texts.unsureTables, unsureTables.join(", "))] : []),
    ...(lostFigures.length ? [filled(texts.lostFigures, lostFigures.join(", "))] : []),
  ];
}

function undrawnIn({ undrawnFields }: PagesMoved): string[] {
  return undrawnFields ? [filled(texts.undrawnFields, undrawnFields.join(", "))] : [];
}

/** The pages have been read as the file has them. */
async function savedPath(saving: Saving): Promise<string> {
  // Typing must end before the check for changes, because the ended text can itself be an unsaved
  // edit.
  const isTyped = await finishTyping();
  const isRead = !isDirty() && !state.written;
  // Saving is skipped when the typing could not be ended or when there is nothing to save. If it
  // fails, the throw stops the tool before it touches the file.
  if (!isTyped || !(isRead || (await saving.save()))) throw worded(texts.saveFirst);
  return state.path ?? "";
}

/** The tools that change the open file. */
export function inPlaceTools(saving: Saving): Command[] {
  // Read once, when the table is built. A change of state shows in these commands after the table
  // is built again.
  const when = canEdit();
  // Runs one tool on the saved file. The save comes before `rewriting` starts, so a refused save
  // leaves no rewrite half begun. The path is handed back if the tool had an outcome; otherwise
  // the empty outcome is.
  const rewrite = async (tool: (path: string) => Promise<PdfChoice<PagesMoved>>) => {
    const path = await savedPath(saving);
    await rewriting(async () => {
      const done = outcomeOf(await tool(path));
      // Fields that could not be drawn don't stop the rewrite; the user is told and the result
      // stands.
      for (const told of done ? undrawnIn(done) : []) notices.problem(told);
      return done && path;
    });
  };
  const edge = (label: string) => field.number(label, 0, { min: 0, max: 95, step: "any" });
  return [
    command({
      label: texts.insertBlank,
      when,
      fields: () => ({ after: afterField() }),
      run: ({ after }) => rewrite(path => tools.insertBlank({ path, afterPageIndex: after - 1 })),
    }),
    command({
      label: texts.insertPdf,
      when,
      fields: () => ({ after: afterField() }),
      run: ({ after }) => rewrite(path => tools.insert({ path, afterPageIndex: after - 1 })),
    }),
    command({
      label: texts.replacePages,
      when,
      // The later `hint` replaces the one from `pagesField`; the start value and the required flag
      // stay.
      fields: () => ({ pages: { ...pagesField(), hint: texts.atOnce } }),
      run: ({ pages }) => rewrite(path => tools.replace({ path, pages: pagesOf(pages) })),
    }),
    command({
      label: texts.crop,
      when,
      fields: () => ({
        pages: { ...pagesField(), hint: texts.atOnce },
        top: edge(texts.cropTop),
        bottom: edge(texts.cropBottom),
        left: edge(texts.cropLeft),
        right: edge(texts.cropRight),
      }),
      run({ pages, left, top, right, bottom }) {
        // Percentages cut from each edge become positions as shares of the page, measured from the
        // left and the top. A top of 10 and a bottom of 20 give t = 0.1 and b = 0.8.
        const rect = { l: left / 100, t: top / 100, r: 1 - right / 100, b: 1 - bottom / 100 };
        return rewrite(path => tools.crop({ path, pages: pagesOf(pages), rect }));
      },
    }),
    command({
      label: texts.pageSize,
      when,
      fields: () => ({
        paper: field.choice(
          texts.paper,
          "A4",
          { A3: "A3", A4: "A4", A5: "A5", Letter: "Letter" },
          { hint: texts.atOnce },
        ),
        isWide: field.check(texts.landscape),
      }),
      run({ paper, isWide }) {
        // Points, rounded to hundredths: A4 becomes 595.28 by 841.89.
        const sides = papers[paper].map(mm => Math.round(mm * pointsPerMm * 100) / 100);
        // `map` made a new array, so reversing it in place leaves `papers` as it is. A4 in
        // landscape is 841.89 wide and 595.28 high.
        const [width = 0, height = 0] = isWide ? sides.reverse() : sides;
        return rewrite(path => tools.resize({ path, width, height }));
      },
    }),
  ];
}

/** The tools that make new PDFs of it. */
export function newPdfTools(): Command[] {
  const when = canEdit();
  return [
    command({
      label: texts.extract,
      when,
      fields: () => ({ pages: pagesField() }),
      run: ({ pages }) =>
        making(({ path }) =>
          tools.extract({ path, pages: pagesOf(pages), suggestedName: named(texts.extractName) }),
        ),
    }),
    command({
      label: texts.split,
      when,
      fields: () => ({ chunkSize: field.number(texts.pagesPerFile, 1, { min: 1 }) }),
      run: ({ chunkSize }) =>
        making(({ path }) => tools.split({ path, chunkSize, baseName: ownName() })),
    }),
    {
      label: `${texts.merge}…`,
      when,
      run: () => making(({ path }) => tools.merge({ path, suggestedName: named(texts.mergeName) })),
    },
    command({
      label: texts.nUp,
      when,
      fields: () => ({
        perSheet: field.number(texts.pagesPerSheet, 2, { min: 2, max: 16 }),
        direction: field.choice(texts.direction, "horizontal", {
          horizontal: texts.across,
          vertical: texts.down,
        }),
        separator: field.check(texts.separator),
      }),
      // The field names are also the names the tool expects, so the form's values are spread in
      // unchanged. Renaming a field here changes the request.
      run: options =>
        making(({ path }) => tools.nUp({ path, ...options, suggestedName: named(texts.nUpName) })),
    }),
    command({
      label: texts.grid,
      when,
      fields: () => ({
        parts: field.choice(texts.partsPerPage, "2", { "2": "2", "4": "4", "9": "9" }),
      }),
      // A choice gives back text, and the tool takes a number, so "4" becomes 4.
      run: ({ parts }) =>
        making(({ path }) =>
          tools.grid({ path, perPage: Number(parts), suggestedName: named(texts.gridName) }),
        ),
    }),
  ];
}

/** Pictures, Office files and recognised text. A protected file can be read, so these are open to it. */
export function exportTools(): Entry[] {
  const when = !state.isBusy;
  // The format serves both as the key of the label in `texts` and as the target of the conversion.
  const convert = (format: "docx" | "xlsx" | "pptx"): Command => ({
    label: texts[format],
    when,
    run: () =>
      making(({ path }) =>
        tavri.document.convert({
          path,
          format,
          suggestedName: ownName(),
          password: state.password,
        }),
      ),
  });
  return [
    convert("docx"),
    convert("xlsx"),
    convert("pptx"),
    command({
      label: texts.exportImages,
      when,
      fields: () => ({
        pages: pagesField(true),
        dpi: field.number(texts.dpi, 150, { min: 36, max: 600 }),
      }),
      run: ({ pages, dpi }) =>
        making(async file => {
          // Pictures come back in the order of `places`, so numbers and pictures pair up by
          // position: "3, 1" gives the places 2 and 0 and the page numbers 3 and 1.
          const places = pagesOf(pages);
          // Drawing has to be awaited in here, since an edited copy is dropped once this callback
          // has finished.
          const images = await file.draw(places, dpi);
          return tavri.images.export({
            images,
            pageNumbers: places.map(place => place + 1),
            baseName: ownName(),
          });
        }),
    }),
    "-",
    command({
      label: texts.recognise,
      when,
      // Recognition runs while the form is being prepared, because its result is the form's
      // content. A throw here keeps an empty form from opening.
      async fields() {
        const lines = await notices.during(texts.working, () =>
          withShownFile(async file => {
            // Takes the current page alone, at 200 dots per inch.
            const [png = ""] = await file.draw([state.current], 200);
            return tavri.text.recognise(png);
          }),
        );
        // An empty list and a missing one get different messages.
        if (!lines?.length) throw worded(lines ? texts.nothingRecognised : texts.noRecogniser);
        return {
          text: field.lines(texts.recognised, lines.map(line => line.text).join("\n"), {
            hint: texts.copyHint,
          }),
        };
      },
      // Copies the text as it stands in the form, with the user's corrections.
      run: ({ text }) => navigator.clipboard.writeText(text),
    }),
  ];
}

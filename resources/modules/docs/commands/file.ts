/*
 * Offers what can be done with the document as a whole, from opening and saving to passwords, page
 * setup and printing. `fileCommands` builds the table of commands from a stage, which holds the
 * file, its saving and the way to open another. Opening goes through a question first if there are
 * unsaved changes, and both ways end in `chooseAndOpen`. Page setup works on the editor instead:
 * it reads the section at the selection, checks the wanted page and writes the result into one or
 * all sections.
 */
import { awaitDocument } from "../../common/early-typing.ts";
import {
  baseName,
  type Command,
  command,
  commonTexts,
  field,
  notices,
  startCommand,
  worded,
} from "../../common/index.ts";
import type { Editor } from "../editing/editor.ts";
import { exportPdf, print } from "../file/printing.ts";
import { changed } from "../model/properties.ts";
import { sectionOf, sectPrOf } from "../showing/section.ts";
import { tavri } from "../tavri.ts";
import { texts } from "../texts.ts";
import { fromCm, type Stage, toCm, touched } from "./stage.ts";

const MOST_RECENT = 10;

export function fileCommands(stage: Stage) {
  const { file, saving } = stage;
  // Read once, when the table is built, so the commands have to be built anew after loading.
  // `isDirty` below is asked at the moment of running.
  const when = !file.isLoading;
  return {
    new: { label: texts.newDocument, keys: "Ctrl+N", run: () => tavri.windows.open() },
    open: {
      label: `${texts.open}…`,
      keys: "Ctrl+O",
      when,
      run: () => (file.isDirty() ? startCommand(askBeforeOpening(stage)) : chooseAndOpen(stage)),
    },
    "open-path": command({
      label: texts.openRecent,
      verb: texts.open,
      async fields() {
        // The present document is dropped before the cut, so that ten others can still be offered.
        const paths = (await tavri.document.recent())
          .filter(path => path !== file.path)
          .slice(0, MOST_RECENT);
        // Without this the choice would have no first entry to start from.
        if (!paths[0]) throw worded(texts.noRecent);
        return {
          path: field.choice(
            texts.document,
            paths[0],
            paths.map(value => ({ value, label: baseName(value) })),
          ),
        };
      },
      run: ({ path }) => tavri.windows.open(path),
    }),
    save: { label: commonTexts.save, keys: "Ctrl+S", when, run: () => saving.save() },
    "save-as": {
      label: `${texts.saveAs}…`,
      keys: "Ctrl+Shift+S",
      when,
      run: () => saving.save({ to: "dialog" }),
    },
    password: command({
      label: commonTexts.password,
      when,
      // An empty password means removal. The field may therefore stay empty only if there is a
      // password to remove.
      fields: () => ({
        password: field.password(texts.newPassword, "", {
          required: !file.hasPassword,
          hint: file.hasPassword ? texts.emptyRemoves : texts.passwordWarning,
        }),
        again: field.password(texts.passwordAgain),
      }),
      async run({ password, again }) {
        if (password !== again) throw worded(texts.passwordsDiffer);
        await file.setPassword(password);
        // The notice waits for the save: if that does not succeed, no success is told.
        if (await saving.save()) notices.done(password ? texts.passwordSet : texts.passwordRemoved);
      },
    }),
    "page-setup": pageSetup(file.editor),
    "export-pdf": { label: `${texts.exportPdf}…`, when, run: () => exportPdf(file) },
    print: { label: `${texts.print}…`, keys: "Ctrl+P", when, run: () => print(file) },
  } satisfies Record<string, Command>;
}

async function chooseAndOpen({ file, open }: Stage): Promise<void> {
  // Begun before the dialog opens. `stay` is called if the dialog fails or nothing is chosen, but
  // not if a document is opened.
  const stay = awaitDocument();
  const result = await tavri.document.open().catch(error => {
    stay();
    throw error;
  });
  if (result) return open(result);
  stay();
  file.editor.focus();
}

/** The document that is opened takes this one's tab. */
function askBeforeOpening(stage: Stage): Command {
  return command({
    label: texts.unsavedChanges,
    verb: texts.goOn,
    fields: () => ({
      answer: field.choice(texts.beforeOpening, "save", {
        save: commonTexts.save,
        drop: texts.dontSave,
      }),
    }),
    async run({ answer }) {
      // Goes on after "drop" at once, else only if the save succeeded; a save that did not leaves
      // this document where it is.
      if (answer === "drop" || (await stage.saving.save())) await chooseAndOpen(stage);
    },
  });
}

/** Upright, in twips. */
const papers = {
  A3: [16838, 23811],
  A4: [11906, 16838],
  A5: [8391, 11906],
  Letter: [12240, 15840],
  Legal: [12240, 20160],
} as const;
const LEAST_TEXT_CM = 2;

function pageSetup(editor: Editor): Command {
  const { source, view } = editor;
  // Depth 1 is the section, a direct child of the document, around the selection's start.
  const current = () => sectionOf(view.state.selection.$from.node(1), source);
  const valuesOf = (
    { pageWidth, pageHeight, marginTop, marginBottom, marginLeft, marginRight } = current(),
  ) => {
    // Sorted, since `papers` lists upright sizes: a page of 16838 by 11906 is A4 too, and its turn
    // is told separately.
    const [short, long] = [Math.min(pageWidth, pageHeight), Math.max(pageWidth, pageHeight)];
    // Both deviations together must stay under 40 twips: 11900 by 16840 is off by 6 + 2 = 8 and
    // counts as A4. Any other size gets its measures as its name.
    const [paper = `${toCm(short)} × ${toCm(long)} cm`] =
      Object.entries(papers).find(([, [w, h]]) => Math.abs(w - short) + Math.abs(h - long) < 40) ??
      [];
    const turn: string = pageWidth > pageHeight ? "landscape" : "portrait";
    return {
      paper,
      turn,
      top: toCm(marginTop),
      bottom: toCm(marginBottom),
      left: toCm(marginLeft),
      right: toCm(marginRight),
      all: false,
    };
  };
  const margin = (label: string, value: number) =>
    field.number(label, value, { min: 0, max: 20, step: "any" });
  return command({
    label: texts.pageSetup,
    when: view.editable,
    // Values are read when the dialog opens, so they fit the section that the selection is in by
    // then.
    fields() {
      const { paper, turn, top, bottom, left, right } = valuesOf();
      return {
        paper: field.choice(
          texts.paper,
          paper,
          [...new Set([paper, ...Object.keys(papers)])].map(value => ({ value, label: value })),
        ),
        turn: field.choice<string>(texts.orientation, turn, {
          portrait: texts.portrait,
          landscape: texts.landscape,
        }),
        top: margin(texts.marginTop, top),
        bottom: margin(texts.marginBottom, bottom),
        left: margin(texts.marginLeft, left),
        right: margin(texts.marginRight, right),
        all: field.check(texts.allSections, false, { when: () => editor.doc.childCount > 1 }),
      };
    },
    run(values) {
      const page = current();
      // The name of a size of its own is no key of `papers`, so the page keeps its measures,
      // sorted like the entries there.
      const [short, long] =
        papers[values.paper as keyof typeof papers] ??
        [page.pageWidth, page.pageHeight].sort((a, b) => a - b);
      const [width, height] = values.turn === "landscape" ? [long, short] : [short, long];
      // Checked before anything is written. On upright A5, about 14.8 cm wide, side margins of 6.5
      // cm each leave 1.8 cm and are refused.
      if (
        Math.min(
          toCm(width) - values.left - values.right,
          toCm(height) - values.top - values.bottom,
        ) < LEAST_TEXT_CM
      )
        throw worded(texts.noRoom);
      // For all sections every value counts, even one left as it was, since other sections may
      // differ. For one section, nothing changed means no undo step.
      const given = values.all ? values : touched(values, valuesOf());
      if (Object.keys(given).length === 0) return;
      // Margins that were not touched keep their exact twips instead of going through centimetres.
      // The paper code is taken out if another paper is given, as it would name the old one;
      // undefined leaves it alone.
      const changes = {
        "w:pgSz": {
          "w:w": width,
          "w:h": height,
          "w:orient": values.turn === "landscape" ? values.turn : null,
          "w:code": given.paper ? null : undefined,
        },
        "w:pgMar": {
          "w:top": fromCm(given.top) ?? page.marginTop,
          "w:right": fromCm(given.right) ?? page.marginRight,
          "w:bottom": fromCm(given.bottom) ?? page.marginBottom,
          "w:left": fromCm(given.left) ?? page.marginLeft,
          "w:header": page.headerDist,
          "w:footer": page.footerDist,
        },
      };
      editor.change(tr =>
        tr.doc.forEach((section, pos, index) => {
          // Each section's own properties are the base, so that whatever is not changed here, such
          // as its columns, stays its own.
          const sectPr = sectPrOf(section, source);
          // The format wants all seven margins.
          const gutter = {
            "w:pgMar": sectPr.includes("w:gutter=") ? undefined : { "w:gutter": 0 },
          };
          // Setting an attribute changes no sizes, so the positions of the sections that follow
          // stay right during the loop.
          if (values.all || index === tr.selection.$from.index(0))
            tr.setNodeAttribute(
              pos,
              "sectPr",
              changed("w:sectPr", changed("w:sectPr", sectPr, changes), gutter),
            );
        }),
      );
    },
  });
}

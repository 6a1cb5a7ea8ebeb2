/*
 * Builds the insert tools of the toolbar and the Insert menu, which starts with those same tools
 * and adds charts, diagrams, media, links, comments and footers. Where a command has a form, its
 * `fields` run when the form is opened and its `run` receives what was filled in. Changes to a
 * slide go to the host inside the context's `edit` or `tryEdit`, or through `addContent` for
 * tables and diagrams, while footers concern the whole deck and use `deckEdit`. Entries hold the
 * slide and selection they were built with, so what an edit has just made is read from `deck.now`
 * or from the edit's result.
 */
import type { PixelBox } from "../../../../bridge/records/slides-edits.ts";
import {
  type Command,
  command,
  type Entry,
  field,
  notices,
  say,
  textsOf,
  webAddressOf,
  worded,
} from "../../common/index.ts";
import { asOneStep, deckEdit, select, targetOf } from "../deck/edit.ts";
import { deck, fitWidthPx } from "../deck/state.ts";
import { tavri } from "../tavri.ts";
import { runAt, withLook } from "../text/formatting.ts";
import { linkOf } from "../text/paragraphs.ts";
import { startTyping } from "../text/typing.ts";
import { addChart } from "./charts.ts";
import { addContent } from "./content-place.ts";
import { type Context, firstAccent, forKind, middleBox } from "./context.ts";
import { lineNames, shapeNames } from "./shape-names.ts";

const diagrams = textsOf({
  process: ["Quy trình", "Process"],
  list: ["Danh sách", "List"],
  cycle: ["Vòng tuần hoàn", "Cycle"],
  hierarchy: ["Phân cấp", "Hierarchy"],
  pyramid: ["Kim tự tháp", "Pyramid"],
  matrix: ["Ma trận", "Matrix"],
  venn: ["Biểu đồ Venn", "Venn diagram"],
});
const linkKinds = textsOf({
  url: ["Một trang web", "A web page"],
  slide: ["Một trang trong bài", "A slide"],
  none: ["Không liên kết", "Nowhere"],
});
/**
 * The message for too many items spells out this number in both languages, so the three must
 * change together.
 */
const MOST_DIAGRAM_ITEMS = 8;
const MOST_TABLE_LINES = { min: 1, max: 30 };

export function insertTools(c: Context): Command[] {
  const { onSlide: when, scene, edit, tryEdit } = c;
  // Boxes are sized as shares of the slide's width and height, so a square needs its width
  // converted. On a slide of 960 by 540, 0.3 × 540 / 960 is 0.16875, and that share of 960 is 162,
  // the same as 0.3 of 540.
  const square = 0.3 * ((scene?.heightPx ?? 1) / (scene?.widthPx ?? 1));
  return [
    {
      label: say("Hộp chữ", "Text box"),
      icon: "textBox",
      when,
      run() {
        const box = { ...middleBox(scene, 0.4, 0.1), kind: "textbox" };
        // The edit starts at once, and its promise is handed over as `after` so that typing can
        // wait for the new box.
        return startTyping({ after: edit(target => tavri.elements.add({ ...target, ...box })) });
      },
    },
    command({
      label: say("Hình vẽ", "Shape"),
      icon: "shapes",
      when,
      fields: async () => ({
        kind: field.choice(say("Hình", "Shape"), "rect", { ...shapeNames, ...lineNames }),
        color: field.colour(say("Màu", "Colour"), await firstAccent()),
      }),
      run({ kind, color }) {
        // Shapes and lines share one list in the form. The name tells them apart here, as a line
        // takes a stroke where a shape takes a fill and text.
        if (kind in shapeNames) return addShape(c, kind, color, middleBox(scene, square, 0.3));
        // A straight line lies flat in a box of no height. A bent or curved one needs some height
        // for its bend to show.
        const bends = kind === "lineBent" || kind === "lineCurved";
        const line = {
          kind,
          ...middleBox(scene, 0.25, bends ? 0.2 : 0),
          stroke: { color, widthPt: 2 },
        };
        return edit(target => tavri.elements.add({ ...target, ...line }));
      },
    }),
    {
      label: say("Ảnh…", "Picture…"),
      icon: "image",
      when,
      run: () => tryEdit(({ slideIndex }) => tavri.pictures.insert(slideIndex, fitWidthPx)),
    },
    command({
      label: say("Bảng mới", "Table"),
      icon: "table",
      when,
      fields: () => ({
        rows: field.number(say("Số hàng", "Rows"), 3, MOST_TABLE_LINES),
        cols: field.number(say("Số cột", "Columns"), 3, MOST_TABLE_LINES),
      }),
      async run(size) {
        // Each row asks for 0.075 of the slide's height, up to 0.9: 3 rows take 0.225, 12 rows
        // reach the limit, and 30 rows get no more than 12.
        await addContent(c, 0.75, Math.min(0.075 * size.rows, 0.9), place =>
          tavri.tables.add({ ...place, ...size }),
        );
        // Read again after the wait, because the context still holds the selection from before the
        // table. The first cell is selected only if a table now leads the selection.
        const { nodes } = deck.now.selection;
        if (nodes[0]?.type === "table") select({ nodes, cell: { row: 0, col: 0 } });
      },
    }),
  ];
}

/** Ready for text in its middle, in a colour that shows on it. */
function addShape(
  { edit }: Context,
  kind: string,
  fillColor: string,
  box: PixelBox,
): Promise<unknown> {
  // Reads the three pairs of hex digits after the `#`, so the colour must be written as #RRGGBB.
  const [r = 0, g = 0, b = 0] = [1, 3, 5].map(at =>
    Number.parseInt(fillColor.slice(at, at + 2), 16),
  );
  // A weighted brightness from 0 to 255. #FFC000 gives 76.5 + 113.28 + 0, about 190, and gets
  // black text; #4472C4 gives about 109 and gets white.
  const color = 0.3 * r + 0.59 * g + 0.11 * b > 150 ? "#000000" : "#FFFFFF";
  // The run is empty but must be there, since it is what carries the text colour before anything
  // is typed.
  const paragraphs = [{ align: "center" as const, runs: [{ text: "", color }] }];
  // Two edits, yet one step for undoing. The second is given the result of the first, so that the
  // anchor is set on the shape just made.
  return asOneStep(async () => {
    const made = await edit(target =>
      tavri.elements.add({ ...target, ...box, kind, fillColor, paragraphs }),
    );
    await edit(target => tavri.text.setAnchor({ ...target, anchor: "middle" }), made);
  });
}

export function insertMenu(c: Context): Entry[] {
  const { onSlide: when, slideIndex, edit, tryEdit } = c;
  return [
    ...insertTools(c),
    addChart(c),
    command({
      label: say("Sơ đồ", "Diagram"),
      when,
      fields: () => ({
        layout: field.choice(say("Kiểu", "Kind"), "process", diagrams),
        lines: field.lines(say("Các mục", "Items"), "", {
          required: true,
          hint: say("Mỗi dòng một mục.", "One on each line."),
        }),
      }),
      run({ layout, lines }) {
        // Blank lines are dropped before counting, so ten lines with three blank ones make seven
        // items and pass the limit. Spaces around the other items are kept.
        const items = lines.split("\n").filter(line => line.trim());
        if (items.length > MOST_DIAGRAM_ITEMS)
          throw worded(say("sơ đồ có nhiều nhất 8 mục.", "a diagram has at most 8 items."));
        // A process gets a low, wide place, a quarter of the slide's height; the other layouts get
        // just over half.
        return addContent(c, 0.75, layout === "process" ? 0.25 : 0.55, place =>
          tavri.elements.addSmartArt({ ...place, layout, items }),
        );
      },
    }),
    "-",
    {
      label: "Video…",
      when,
      run: () => tryEdit(({ slideIndex }) => tavri.media.insert(slideIndex, "video", fitWidthPx)),
    },
    {
      label: say("Âm thanh…", "Sound…"),
      when,
      run: () => tryEdit(({ slideIndex }) => tavri.media.insert(slideIndex, "audio", fitWidthPx)),
    },
    {
      label: say("Mô hình 3D…", "3D model…"),
      when,
      async run() {
        // The note appears only when the edit reports success, so it does not speak of a model
        // that was not inserted.
        if (await tryEdit(({ slideIndex }) => tavri.media.insertModel(slideIndex, fitWidthPx)))
          notices.note(
            say(
              "Mô hình đã nằm trong tệp. Trên trang chỉ hiện một ảnh thay cho nó.",
              "The model is in the file. The slide shows a picture in its place.",
            ),
          );
      },
    },
    "-",
    linkCommand(c),
    command({
      label: say("Nhận xét", "Comment"),
      when,
      fields: () => ({
        text: field.lines(say("Nhận xét về trang này", "About this slide"), "", { required: true }),
      }),
      run: ({ text }) =>
        edit(async ({ slideIndex }) => !!(await tavri.comments.add({ slideIndex, text }))),
    }),
    command({
      label: say("Chân trang và số trang", "Footer and slide number"),
      when,
      // The form opens with the settings the host holds for this slide, though what is filled in
      // is applied to the whole deck.
      async fields() {
        const { footer, date, slideNum } = await tavri.deck.getHeaderFooter(slideIndex);
        return {
          footer: field.text(say("Chân trang", "Footer"), footer ?? "", {
            hint: say("Áp dụng cho mọi trang.", "On every slide."),
          }),
          date: field.text(say("Ngày", "Date"), date ?? "", { when: ({ dateAuto }) => !dateAuto }),
          dateAuto: field.check(say("Luôn ghi ngày hôm nay", "Always today's date")),
          slideNum: field.check(say("Đánh số trang", "Number the slides"), slideNum),
        };
      },
      run(settings) {
        // With the tick set, the date field is hidden and its text ignored; today's date is
        // written out in the Vietnamese form in its place. `dateAuto` itself still goes along with
        // the settings.
        const date = settings.dateAuto ? new Date().toLocaleDateString("vi") : settings.date;
        return deckEdit(() => tavri.deck.applyHeaderFooter({ ...settings, date, fitWidthPx }));
      },
    }),
  ];
}

/** On the selected words, else on the whole element. */
function linkCommand(c: Context): Command {
  const { top, slides, slideIndex, onSlide, text, edit } = c;
  // Set only while words are selected in the text being edited. A bare cursor leaves it undefined,
  // and the link then belongs to the whole element.
  const words =
    onSlide && text.state && !text.state.selection.empty ? text.session?.view : undefined;
  // Filled in when the form opens and read when it is submitted, to tell an address left alone
  // from one typed anew.
  let before = "";
  return command({
    label: say("Liên kết", "Link"),
    keys: "Ctrl+K",
    when: !!(words ?? top),
    async fields() {
      const link = words
        ? linkOf(runAt(words.state).look.hyperlink)
        : await tavri.links.get(slideIndex, targetOf(c).sourceId);
      // Links count slides from 0 and the form from 1: a link to index 3 shows as 4, and `run`
      // turns 4 back into `slide:3`. Without a link to a slide it starts at 1.
      const [url, number] = [
        link?.kind === "url" ? link.url : "",
        link?.kind === "slide" ? link.slideIndex + 1 : 1,
      ];
      before = url;
      return {
        kind: field.choice(say("Dẫn tới", "Leads to"), link?.kind ?? "url", linkKinds),
        url: field.text(say("Địa chỉ", "Address"), url, { required: true, ...forKind("url") }),
        number: field.number(say("Trang số", "Slide number"), number, {
          min: 1,
          max: slides.length,
          ...forKind("slide"),
        }),
      };
    },
    run({ kind, url, number }) {
      // A table of functions, of which just the chosen one is called. The address is therefore not
      // checked when the link leads to a slide or is being removed.
      const hyperlink = {
        // A deck may name files, by addresses that nobody could type here.
        url: () => (url === before ? url : webAddressOf(url)),
        slide: () => `slide:${number - 1}`,
        none: () => undefined,
      }[kind]();
      // Words are changed in the text view, not at the host, and the underline follows the link:
      // choosing `none` takes both away.
      if (words)
        return words.dispatch(withLook(words.state, { hyperlink, underline: kind !== "none" }));
      return edit(place => tavri.links.set({ ...place, target: linkOf(hyperlink) }));
    },
  });
}

/*
 * Checks the way from package bytes to slide models: what a sound deck yields, which damaged or
 * oversized ones are refused, and how single elements are read. Packages come from PptxGenJS, from
 * a small package with parts replaced by path, or from a school deck filled with element XML. They
 * go through openDeck, so archive, XML and slide reading run together, and a refusal shows up as a
 * rejected promise.
 */
import PptxGen from "pptxgenjs";
import { expect, test } from "vitest";
import { writeZip } from "../../common/archive/zip.ts";
import type { SlideElement, SlideModel } from "../model/index.ts";
import { placeholderXml, schoolPackage } from "../testing/school-deck.ts";
import { slideXml, smallPackage } from "../testing/small-deck.ts";
import { openDeck, reparseDeck } from "./open-deck.ts";

// Its types describe another build of the package than the one that is loaded.
const Maker = PptxGen as unknown as typeof PptxGen.default;

/** A deck made by another program. */
async function foreignDeck(): Promise<Uint8Array> {
  const deck = new Maker();
  // The rectangle belongs to the master alone, so it must come back as a decoration of the slide
  // and not among its elements.
  deck.defineSlideMaster({
    title: "Lesson",
    background: { color: "F1F1F1" },
    objects: [
      { rect: { x: 0, y: 5, w: 10, h: 0.5, fill: { color: "003366" } } },
      {
        placeholder: { options: { name: "body", type: "body", x: 1, y: 1, w: 8, h: 3 }, text: "" },
      },
    ],
  });
  const slide = deck.addSlide({ masterName: "Lesson" });
  // Two runs, one with markup characters, show that run boundaries survive and that escaped text
  // comes back decoded.
  slide.addText([{ text: "Xin chào ", options: { bold: true } }, { text: "<b> & 2" }], {
    placeholder: "body",
  });
  // One cell over two columns stands alone in its row here, while the model is expected to fill
  // the covered place with a merged cell.
  slide.addTable([[{ text: "A", options: { colspan: 2 } }], [{ text: "1" }, { text: "2" }]], {
    x: 1,
    y: 1,
    w: 4,
  });
  slide.addShape("roundRect", { x: 1, y: 1, w: 2, h: 1, rotate: 30, fill: { color: "00AA88" } });
  slide.addChart("bar", [{ name: "North", labels: ["Q1", "Q2"], values: [1, 5] }], {
    x: 1,
    y: 1,
    w: 4,
    h: 3,
  });
  return (await deck.write({ outputType: "uint8array" })) as Uint8Array;
}

const textOf = (element: SlideElement | undefined) =>
  element && "text" in element
    ? element.text?.paragraphs.map(({ runs }) => runs.map(run => run.text))
    : undefined;

test("a deck made by another program opens with what was put into it", async () => {
  const opened = await openDeck(await foreignDeck());
  const [slide] = opened.deck.slides as [SlideModel];
  const [body, table, box, chart] = slide.elements;
  // At 914,400 units to the inch this is 10 by 5.625 inches.
  expect(opened.deck.size).toEqual({ cx: 9_144_000, cy: 5_143_500 });
  expect(slide.background).toEqual({ type: "solid", color: "#F1F1F1" });
  expect(slide.decorations).toMatchObject([{ fill: { color: "#003366" } }]);
  expect(textOf(body)).toEqual([["Xin chào ", "<b> & 2"]]);
  expect(table).toMatchObject({
    type: "table",
    rows: [
      [{ gridSpan: 2 }, { merged: true }],
      [{}, {}],
    ],
  });
  // Angles are in 60,000ths of a degree: 30 × 60,000 is 1,800,000.
  expect(box).toMatchObject({ presetGeometry: "roundRect", transform: { rot: 1_800_000 } });
  expect(chart).toMatchObject({
    chart: { kind: "bar", categories: ["Q1", "Q2"], series: [{ name: "North", values: [1, 5] }] },
  });

  const again = reparseDeck(opened).deck;
  // Ids are new after each reading, so they are cut from both texts before the decks are compared.
  const withoutIds = (deck: unknown) => JSON.stringify(deck).replace(/"id":"\w+_\w+"/g, "");
  expect(withoutIds(again)).toBe(withoutIds(opened.deck));
  expect(again.slides[0]?.elements[0]?.id).not.toBe(body?.id);
});

const deckWith = (parts: Record<string, string>) => {
  const all = smallPackage();
  for (const [path, text] of Object.entries(parts)) all.set(path, new TextEncoder().encode(text));
  return writeZip(all);
};
/**
 * Every group is closed, so it is the depth that must be refused here, not broken XML.
 */
const deep = "<p:grpSp>".repeat(20_000) + "</p:grpSp>".repeat(20_000);

test.each([
  ["no archive", async () => new Uint8Array(100), /./],
  [
    "an archive of something else",
    () => writeZip([["word/document.xml", new Uint8Array()]]),
    "pptx: missing ppt/presentation.xml",
  ],
  [
    "a slide that breaks off",
    () => deckWith({ "ppt/slides/slide1.xml": slideXml("").slice(0, -40) }),
    /malformed ppt\/slides\/slide1.xml: .*(slide xml|closing tag)/,
  ],
  [
    "a shape that is no XML",
    () => deckWith({ "ppt/slides/slide1.xml": slideXml("<p:sp><a></b></p:sp>") }),
    "malformed ppt/slides/slide1.xml",
  ],
  ["endless groups", () => deckWith({ "ppt/slides/slide1.xml": slideXml(deep) }), /nested/],
  [
    "an entity",
    () => deckWith({ "ppt/slides/slide1.xml": slideXml("<p:sp><a>&x;</a></p:sp>") }),
    /entity/,
  ],
])("%s is refused with a reason", async (_, make, reason) => {
  // The package is made before openDeck is called, so an error while making it fails the test and
  // does not pass for a refusal.
  await expect(openDeck(await make())).rejects.toThrow(reason);
});

test("a listed slide that is missing is left out", async () => {
  const parts = smallPackage({ slides: [slideXml(""), slideXml("")] });
  // The presentation part still lists the slide; only its bytes are gone.
  parts.delete("ppt/slides/slide1.xml");
  const { deck } = await openDeck(await writeZip(parts));
  expect(deck.slides.map(({ path }) => path)).toEqual(["ppt/slides/slide2.xml"]);
});

const chartFrame = `<p:graphicFrame><a:graphic><a:graphicData uri="/chart"><c:chart r:id="chart"/></a:graphicData></a:graphic></p:graphicFrame>`;
/**
 * Declares 1,048,576 points and writes none: 64 such series declare 67,108,864 values in a short
 * text.
 */
const wholeColumn = `<c:ser><c:val><c:numLit><c:ptCount val="1048576"/></c:numLit></c:val></c:ser>`;
const chartOf = (series: string) => ({
  "ppt/chart.xml": `<c:chartSpace><c:chart><c:plotArea><c:barChart>${series}</c:barChart></c:plotArea></c:chart></c:chartSpace>`,
});

// These files zip well because they repeat themselves, yet ask for much work. The last case
// multiplies: 2,000 slides times 5,000 master shapes are 10,000,000 shapes.
test.each([
  [
    "many frames on one chart of whole columns",
    () =>
      schoolPackage(
        [{ elements: chartFrame.repeat(20), rels: [["chart", "chart", "../chart.xml"]] }],
        {
          parts: chartOf(wholeColumn.repeat(64)),
        },
      ),
  ],
  [
    "millions of empty paragraphs",
    () =>
      schoolPackage([{ elements: `<p:sp><p:txBody>${"<a:p/>".repeat(4e6)}</p:txBody></p:sp>` }]),
  ],
  [
    "thousands of slides on a master of thousands of shapes",
    () => schoolPackage(new Array(2000).fill({}), { ornaments: 5000 }),
  ],
])("a small file with %s is refused", async (_, parts) => {
  await expect(openDeck(await writeZip(parts()))).rejects.toThrow(/too much|too many/);
});

const firstElementOf = async (elements: string, layout?: number) => {
  const rels = [["image", "image", "../media/image1.png"]] as const;
  const { deck } = await openDeck(await writeZip(schoolPackage([{ elements, layout, rels }])));
  return deck.slides[0]?.elements[0];
};

test("a second column has the style of the master's body, not of the date with its number", async () => {
  expect(await firstElementOf(placeholderXml(2, `idx="2"`, { text: "Right" }), 2)).toMatchObject({
    transform: { offset: { x: 6172200 } },
    text: { paragraphs: [{ runs: [{ fontSize: 28 }] }] },
  });
});

test("a percentage may be written with its sign", async () => {
  const fill = (share: string) =>
    `<p:sp><p:spPr><a:solidFill><a:schemeClr val="accent1"><a:lumMod val="${share}"/></a:schemeClr></a:solidFill></p:spPr></p:sp>`;
  // A plain number counts thousandths of a percent, so both spellings are a share of 0.75 and must
  // give the same colour.
  for (const share of ["75%", "75000"])
    expect(await firstElementOf(fill(share))).toMatchObject({ fill: { color: "#2F5597" } });
});

test("a picture finds its image among alternatives", async () => {
  // The first choice names the id pdf, for which firstElementOf passes no relationship, so the
  // reader has to go on to the fallback.
  const picture =
    `<p:pic><mc:AlternateContent><mc:Choice><p:blipFill><a:blip r:embed="pdf"/></p:blipFill></mc:Choice>` +
    `<mc:Fallback><p:blipFill><a:blip r:embed="image"/></p:blipFill></mc:Fallback></mc:AlternateContent></p:pic>`;
  expect(await firstElementOf(picture)).toMatchObject({ mediaRef: "ppt/media/image1.png" });
});

/*
 * Applies whole palettes to small decks built in memory and checks what slides, diagrams and
 * legacy drawings show afterwards. A deck is made from XML snippets, recoloured in place by one or
 * more palettes, then probed for the colour of its words and of what lies behind them. Where the
 * written parts matter, the deck is serialized and opened again, or its models are compared with a
 * fresh parse. The later tests cover repeated changes of palette and the replay of recorded
 * operations on a second copy.
 */
import { expect, test } from "vitest";
import type { Color, TextRun } from "../../model/index.ts";
import { applyOps } from "../../ops/index.ts";
import { type OpenedDeck, openDeck, reparseDeck } from "../../reader/index.ts";
import {
  deckOf,
  edited,
  group,
  oldObject,
  run,
  shape,
  table,
  xfrm,
} from "../../testing/edited-deck.ts";
import { editPart, NAMESPACES, serializeDeck, writePart } from "../index.ts";
import { applyThemeEdit } from "./apply-theme.ts";
import { runsIn } from "./paint-words.ts";
import { contrastOf } from "./word-colors.ts";

const slots =
  "dk1 lt1 dk2 lt2 accent1 accent2 accent3 accent4 accent5 accent6 hlink folHlink".split(" ");
/**
 * Values stand in the order of the slots above. The first two decide between light and dark: in
 * board, dk1 is F5F5EE and lt1 is 22392F, so its words are lighter than its ground, while leaf and
 * sun have dark words on a light one.
 */
const palettes = {
  leaf: "1F2A22 FFFFFF 2D4A34 EEF4EA 3A7D44 8CB369 E0A030 BC4B51 5B8E7D 7A6C5D 2F6F9F 7B5EA7",
  sun: "33261D FFFBF3 5C3D2E F7EBD7 D9622B E9A820 9C3D54 4F8A8B B5835A 6B8F47 B34700 7A4E7E",
  board: "F5F5EE 22392F DDE5D8 2F4B3F 3E8E7E F2C14E F78154 8EC5FC E4A5C8 C5D86D 8EC5FC E4A5C8",
};
type Palette = keyof typeof palettes;

const colorsOf = (name: Palette) =>
  Object.fromEntries(palettes[name].split(" ").map((hex, i) => [slots[i], hex]));
const applyPalette = (opened: OpenedDeck, name: Palette) =>
  applyThemeEdit(opened, { name, colors: colorsOf(name) });

/**
 * Palettes go on one after the other and change the deck that is passed in, so a test that needs
 * an untouched one must build it anew.
 */
function themed(opened: OpenedDeck, ...names: Palette[]): OpenedDeck {
  for (const name of names) applyPalette(opened, name);
  return opened;
}

const fill = (color: string) => `<a:solidFill><a:srgbClr val="${color}"/></a:solidFill>`;
/**
 * Lightness becomes a fifth of itself plus 0.8. With board, accent1 3E8E7E goes from 0.4 to 0.88:
 * a light box on a dark slide, on which the light dk1 would hardly show.
 */
const pale = `<a:solidFill><a:schemeClr val="accent1"><a:lumMod val="20000"/><a:lumOff val="80000"/></a:schemeClr></a:solidFill>`;
/**
 * An empty string gives a run without properties, whose colour is then inherited and not marked by
 * hand.
 */
const written = (...colors: string[]) =>
  `<a:p>${colors.map(color => run("a", color && `<a:rPr>${fill(color)}</a:rPr>`)).join("")}</a:p>`;
const at = xfrm(0, 0, 4_000_000, 2_000_000);
const boxed = (look: string, ...colors: string[]) =>
  shape(2, { at, look, text: written(...colors) });

const runsOf = ({ deck }: OpenedDeck): TextRun[] => runsIn(deck.slides[0]?.elements ?? []);

/** What a plain box or cell around the first words shows; the slide where neither is filled. */
function groundOf({ deck }: OpenedDeck): Color {
  const [slide] = deck.slides;
  const first = slide?.elements[0];
  const [inner] = first?.type === "group" ? first.children : [first];
  const own =
    inner?.type === "table" ? inner.rows[0]?.[0]?.fill : inner && "fill" in inner && inner.fill;
  // A fill that is missing or not solid lets the slide's background count, and without a solid one
  // of those, white.
  const seen = own && own.type === "solid" ? own : slide?.background;
  return seen?.type === "solid" ? seen.color : "#FFFFFF";
}

const cell = table(2, ["a"]).replace("<a:tcPr/>", `<a:tcPr>${fill("FFF2CC")}</a:tcPr>`);

test.each<[string, string, Palette]>([
  ["red words on yellow", boxed(fill("FFFF00"), "FF0000"), "leaf"],
  ["yellow words on blue", boxed(fill("4472C4"), "FFFF00"), "sun"],
  ["a grey caption", boxed("", "999999"), "leaf"],
  ["words in a pale colour of the theme", boxed(pale, ""), "board"],
  ["black words in a group", group(3, boxed(fill("FFF2CC"), "000000")), "board"],
  ["the words of a table", cell, "board"],
])("%s read as well as before, or well, after a theme", async (_, xml, palette) => {
  const before = deckOf(xml);
  // The contrast is taken before the palette goes on, because that changes the same deck.
  const was = contrastOf(runsOf(before)[0]?.color ?? "#000000", groundOf(before));
  const after = await openDeck(await serializeDeck(themed(before, palette)));
  const now = contrastOf(runsOf(after)[0]?.color ?? "#000000", groundOf(after));
  // Words that were hard to read need only stay as they were: 999999 on white has about 2.85, so
  // that is its bound, while black on a pale box has to reach 4.5 and no more.
  expect(now).toBeGreaterThanOrEqual(Math.min(was, 4.5));
});

test("a theme leaves the slides as their file says, whatever kind of words takes another colour", () => {
  const yellow = fill("FFF2CC");
  const shaded = `<a:rPr><a:gradFill><a:gsLst><a:gs pos="0"><a:srgbClr val="999999"/></a:gs></a:gsLst></a:gradFill></a:rPr>`;
  const opened = themed(
    deckOf(
      boxed(pale, "", "FF0000") + cell + group(3, boxed(yellow, "000000")),
      shape(2, { at, text: `<a:p>${run("a", shaded)}</a:p>` }),
    ),
    "board",
  );
  // Keys named id or range are left out at every depth, so only what a slide shows is compared.
  const slidesOf = ({ deck }: OpenedDeck) =>
    JSON.stringify(deck.slides, (key, value) => (/^(id|range)$/.test(key) ? undefined : value), 1);
  expect(slidesOf(opened)).toBe(slidesOf(reparseDeck(opened)));
});

test("light words that a diagram does not colour itself turn dark on a box that turns light", () => {
  const frame = `<p:graphicFrame>${xfrm(0, 0, 4_000_000, 2_000_000, "", "p:xfrm")}<a:graphic><a:graphicData uri="${NAMESPACES.a.replace("main", "diagram")}"><dgm:relIds r:dm="rId2"/></a:graphicData></a:graphic></p:graphicFrame>`;
  const opened = deckOf([
    frame + shape(3, { at: xfrm(0, 3_000_000, 4_000_000, 1_000_000), text: written("") }),
    ["rId2", "diagramData", "../diagrams/data1.xml"],
    ["rId3", "diagramDrawing", "../diagrams/drawing1.xml"],
  ]);
  const yellow = `<a:solidFill><a:schemeClr val="accent2"/></a:solidFill>`;
  const light = `<p:style><a:fontRef idx="minor"><a:schemeClr val="lt1"/></a:fontRef></p:style>`;
  // The style has to stand before the text body, so $& puts the matched tag back behind it.
  const box = shape(2, { at, look: yellow, text: written("") }).replace("<p:txBody>", `${light}$&`);
  const parts = {
    data1: `<dgm:dataModel><dsp:dataModelExt relId="rId3"/></dgm:dataModel>`,
    drawing1: `<dsp:drawing><dsp:spTree>${box.replaceAll("p:", "dsp:")}</dsp:spTree></dsp:drawing>`,
  };
  for (const [name, xml] of Object.entries(parts))
    writePart(opened.archive, `ppt/diagrams/${name}.xml`, xml);
  // A dark accent2 suits light words at first. In sun it is E9A820, on which lt1 FFFBF3 has a
  // contrast of only about 2, so dk1 33261D is expected.
  editPart(opened.archive, "ppt/theme/theme1.xml", xml =>
    xml.replace(/(?<=<a:accent2>).*?(?=<\/a:accent2>)/s, `<a:srgbClr val="2A5D9F"/>`),
  );
  const [word] = runsOf(themed(reparseDeck(opened), "sun"));
  expect(word?.color).toBe("#33261D");
});

test("the marked answer still differs, and a hidden one stays hidden", () => {
  const opened = themed(deckOf(boxed("", "000000", "FF0000", "FFFFFF")), "board");
  const [plain, marked, hidden] = runsOf(opened).map(({ color }) => color ?? "");
  expect(contrastOf(plain ?? "", marked ?? "")).toBeGreaterThan(1.5);
  expect(hidden).toBe(groundOf(opened));
});

test("a box of the colour of its slide is still not seen, where the ground has the scheme's other name for it", () => {
  const opened = deckOf(boxed(`<a:solidFill><a:schemeClr val="bg1"/></a:solidFill>`, ""));
  const { archive } = opened;
  // Both light slots now hold one colour, but board gives them two, 22392F and 2F4B3F. The box
  // names bg1 and the slide bg2, so they would part if the names were not joined first.
  editPart(archive, "ppt/theme/theme1.xml", xml =>
    xml.replace(/<a:lt2>.*?<\/a:lt2>/s, `<a:lt2><a:srgbClr val="FFFFFF"/></a:lt2>`),
  );
  editPart(archive, "ppt/slides/slide1.xml", xml =>
    xml.replace(
      "<p:cSld>",
      `<p:cSld><p:bg><p:bgPr><a:solidFill><a:schemeClr val="bg2"/></a:solidFill><a:effectLst/></p:bgPr></p:bg>`,
    ),
  );
  const { deck } = themed(reparseDeck(opened), "board");
  expect(deck.slides[0]?.background).toMatchObject({ color: groundOf({ deck } as OpenedDeck) });
});

test("an old formula keeps a light ground on a dark slide", () => {
  const opened = deckOf([oldObject.xml(2), ...oldObject.rels]);
  oldObject.addParts(opened);
  const drawing = () => themed(opened, "board").archive.readText("ppt/drawings/vmlDrawing1.vml");
  expect(drawing()).toContain(`fillcolor="#FFFFFF"`);
});

test("a palette that is chosen again gives the same deck, and the second time changes nothing", () => {
  const deck = () => deckOf(boxed(pale, "", "999999"), boxed(fill("FFFF00"), "FF0000"));
  const [once, again] = [themed(deck(), "leaf"), themed(deck(), "leaf", "board", "sun")];
  expect(themed(again, "leaf").archive.entries).toEqual(once.archive.entries);
  // This relies on the line above, which has already put leaf back on the same deck.
  expect(applyPalette(again, "leaf").changes).toEqual({ patched: 0, remapped: 0, backgrounds: 0 });
});

test("in a room all take the colours of whoever applied the theme, whatever was done before and whatever fonts they have", async () => {
  // Such a box is as high as its words, which are higher in some fonts.
  const box = (height: number) =>
    shape(2, { at: xfrm(0, 0, 4_000_000, height), look: fill("1F3864") }) +
    shape(3, { at: xfrm(0, 2_000_000, 4_000_000, 400_000), text: written("A6A6A6", "FFFFFF") });
  const one = themed(deckOf(boxed(pale, "", "999999"), box(3_000_000)), "leaf", "board");
  const other = await openDeck(await serializeDeck(one));
  const path = "ppt/slides/slide2.xml";
  // The lower box ends at 1,000,000, above the words at 2,000,000, which lie on it in the first
  // deck. Colours chosen afresh here could therefore differ from the recorded ones.
  editPart(other.archive, path, xml => xml.replace("3000000", "1000000"));
  const op = { op: "applyTheme", firstNumber: 7, name: "sun", colors: colorsOf("sun") };
  const { records = [] } = applyOps(one, { ops: [op] });
  edited(reparseDeck(other), ...records.map(record => record.op));
  // The height goes back before the comparison, so that any difference left comes from the replay.
  editPart(other.archive, path, xml => xml.replace("1000000", "3000000"));
  const texts = ({ archive }: OpenedDeck) =>
    [...archive.entries.keys()].map(path => archive.readText(path));
  expect(texts(other)).toEqual(texts(one));
});

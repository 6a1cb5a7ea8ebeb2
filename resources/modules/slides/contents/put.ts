/** Puts what was copied elsewhere on a slide: its tables as tables, its equations as equations, one below the other. */
import type { PastedPart, PixelBox } from "../../../../bridge/records/slides-edits.ts";
import { base64Of } from "../../../../main/common/base64.ts";
import { sum } from "../../../../main/common/values.ts";
import type { TextRun } from "../../../../main/deck/model/index.ts";
import type { RenderNode, SlideRender } from "../../../../main/deck/render/scene/index.ts";
import type { Contents, EquationRun, TextContents } from "../../../../main/deck/writers/index.ts";
import type { Paragraph, Table } from "../../common/copied/content.ts";
import { isDark } from "../../common/copied/looks.ts";
import { tellLost } from "../../common/copied/lost.ts";
import type { Read } from "../../common/copied/read-html.ts";
import { notices, say } from "../../common/index.ts";
import type { Reply } from "../deck/changes.ts";
import type { Target } from "../deck/edit.ts";
import { layoutOf, runsOf } from "../deck/nodes.ts";
import { deck } from "../deck/state.ts";
import { elementPng } from "../drawing/png.ts";
import { tavri } from "../tavri.ts";
import { listedOnSlide, slideParagraphs } from "../text/contents.ts";
import { drawnTable, drawnText, measured, type Type } from "./drawn.ts";
import { hasHeading, onSlides, type Part, partsOf } from "./parts.ts";

/** In points. The first is that of a new text; contents that would reach over the slide's edge get a smaller one. */
const SIZES = [18, 16, 14, 12, 10.5, 9, 8, 7];
/** Of a text that takes several slides. */
const SPREAD = 16;
/** Of the slide. */
const WIDTH = 0.84;
const HEIGHT = 0.9;
const PICTURE_HEIGHT = 0.5;
const GAP = 12;
const STEP = 16;

interface Placed {
  readonly width: number;
  readonly height: number;
  /** Of a table's columns. */
  readonly widths?: number[];
  /** Of its rows, or of a text's paragraphs. */
  readonly heights?: number[];
}

/** Contents that are too long for the slide go on on new ones after it. */
export async function putContents({ blocks, lost }: Read, target: Target): Promise<Reply> {
  const scene = deck.now.slides[target.slideIndex];
  const parts = partsOf(listedOnSlide(blocks));
  if (!scene || parts.length === 0) return null;
  const put = (slides: PastedPart[][]) => tavri.clipboard.pasteContents({ ...target, slides });
  const made = fits(parts, scene, smallestOf(parts))
    ? await put([await placedOn(scene, parts)])
    : await notices.during(say("Đang dán…", "Pasting…"), async () =>
        put(await placedOnSlides(scene, parts)),
      );
  if (made) tellLost(lost);
  return made;
}

async function placedOnSlides(scene: SlideRender, parts: readonly Part[]): Promise<PastedPart[][]> {
  const slides: PastedPart[][] = [];
  for (const some of spread(parts, scene)) {
    slides.push(await placedOn(slides.length > 0 ? newAfter(scene) : scene, some, SPREAD));
    // The page shows what is under way, and follows its user.
    await new Promise(resolve => setTimeout(resolve));
  }
  return slides;
}

/** How an empty slide looks that comes behind one. */
function newAfter(scene: SlideRender): SlideRender {
  const like = scene.bgOwn ? deck.now.slides.find(({ bgOwn }) => !bgOwn) : undefined;
  const { background } = like ?? scene;
  return { ...scene, background, nodes: scene.nodes.filter(({ decoration }) => decoration) };
}

async function placedOn(
  scene: SlideRender,
  parts: readonly Part[],
  largest?: number,
): Promise<PastedPart[]> {
  const { points, places } = fitting(parts, scene, largest);
  const total = sum(places.map(({ height }) => height)) + GAP * (places.length - 1);
  let yPx = Math.max((scene.heightPx - total) / 2, (scene.heightPx * (1 - HEIGHT)) / 2);
  const leftOf = ({ width }: Placed) => (scene.widthPx - width) / 2;
  const step = stepBeside(scene, leftOf(places[0] as Placed), yPx);
  yPx += step;
  const placed: PastedPart[] = [];
  for (const [i, part] of parts.entries()) {
    const place = places[i] as Placed;
    const { width: wPx, height: hPx } = place;
    const box: PixelBox = { xPx: leftOf(place) + step, yPx, wPx, hPx };
    placed.push({ ...box, contents: await contentsOf(part, place, typeOn(scene, points), points) });
    yPx += hPx + GAP;
  }
  return placed;
}

/** How far beside its place something lands, so that it hides nothing that was pasted there before. */
function stepBeside({ nodes }: SlideRender, x: number, y: number): number {
  const isTaken = (step: number) =>
    nodes.some(({ box }) => Math.abs(box.x - x - step) < 2 && Math.abs(box.y - y - step) < 2);
  let step = 0;
  while (isTaken(step)) step += STEP;
  return step;
}

/** The smallest letters with which a class can read it; a table alone may be there for its teacher. */
const smallestOf = (parts: readonly Part[]) =>
  parts.every(({ kind }) => kind === "table") ? (SIZES.at(-1) as number) : 12;

const isRoomFor = (places: readonly Placed[], { heightPx }: SlideRender) =>
  sum(places.map(({ height }) => height)) <= heightPx * HEIGHT - GAP * (places.length - 1);

const placesOf = (parts: readonly Part[], scene: SlideRender, points: number) =>
  parts.map(part => placeOf(part, typeOn(scene, points), scene));

const fits = (parts: readonly Part[], scene: SlideRender, points: number) =>
  isRoomFor(placesOf(parts, scene, points), scene);

/** The largest letters with which all parts fit on the slide, and the room that each part takes. */
function fitting(parts: readonly Part[], scene: SlideRender, largest = Number.POSITIVE_INFINITY) {
  let points = 0;
  let places: Placed[] = [];
  for (points of SIZES.filter(size => size <= largest)) {
    places = placesOf(parts, scene, points);
    if (isRoomFor(places, scene)) break;
  }
  return { points, places };
}

function spread(parts: readonly Part[], scene: SlideRender): Part[][] {
  const type = typeOn(scene, SPREAD);
  // The margins of a text are no paragraph's.
  const room = scene.heightPx * HEIGHT - type.size;
  return onSlides(parts, room, GAP, part => {
    const { height, heights } = placeOf(part, type, scene);
    return heights ?? [height];
  });
}

function placeOf(part: Part, type: Type, scene: SlideRender): Placed {
  const width = scene.widthPx * WIDTH;
  if (part.kind === "picture") {
    const { picture } = part;
    const most = { width, height: scene.heightPx * PICTURE_HEIGHT };
    const share = Math.min(most.width / picture.width, most.height / picture.height);
    const scale = Math.min(share, 1.5 * scene.scale);
    return { width: picture.width * scale, height: picture.height * scale };
  }
  if (part.kind === "text") {
    const element = drawnText(part.paragraphs, type, width);
    return measured(element, () => {
      const heights = [...element.children].map(line => line.getBoundingClientRect().height);
      return { width, height: element.offsetHeight, heights };
    });
  }
  const element = drawnTable(part.table, type, width);
  return measured(element, () => {
    const rows = [...element.querySelectorAll("tr")];
    const widths = [...(rows.at(-1)?.children ?? [])].map(one => one.getBoundingClientRect().width);
    const heights = rows
      .map(row => row.getBoundingClientRect().height)
      .slice(-1 - part.table.rows.length, -1);
    return { width: sum(widths), height: sum(heights), widths, heights };
  });
}

/** How a new text on the slide looks: like the others there. */
function typeOn({ nodes, scale, background }: SlideRender, points: number): Type {
  const runs = (node: RenderNode) => layoutOf(node)?.lines.flatMap(runsOf) ?? [];
  const node = nodes.findLast(one => runs(one).length > 0);
  const run = node && runs(node)[0];
  const isOnDark = background.kind === "solid" && /^#[0-7]/.test(background.color);
  return {
    font: run?.fontFamily ?? deck.now.defaultFont ?? "Arial",
    colour: run?.color ?? (isOnDark ? "#ffffff" : "#000000"),
    size: (points * scale * 4) / 3,
  };
}

async function contentsOf(
  part: Part,
  place: Placed,
  type: Type,
  points: number,
): Promise<Contents> {
  const look = points === SIZES[0] ? {} : { fontSize: points };
  if (part.kind === "picture") {
    const { bytes, format } = part.picture;
    return { kind: "picture", base64: base64Of(bytes), ext: format, alt: part.alt };
  }
  if (part.kind === "table") return tableOf(part.table, place, look);
  const { paragraphs } = part;
  const hasEquation = paragraphs.some(({ pieces }) => pieces.some(isEquation));
  if (!hasEquation) return { kind: "text", paragraphs: slideParagraphs(paragraphs, look) };
  const drawing = drawnText(paragraphs, type, place.width);
  return {
    kind: "text",
    paragraphs: withEquations(paragraphs, look),
    png: await elementPng(drawing, { widthPx: place.width, heightPx: place.height }, type.font),
  };
}

const isEquation = ({ kind }: Paragraph["pieces"][number]) => kind === "equation";

/** Each stretch between equations is written by itself, and stands with them in one paragraph. */
function withEquations(
  paragraphs: readonly Paragraph[],
  look: { fontSize?: number },
): TextContents["paragraphs"] {
  const written = slideParagraphs(paragraphs, look);
  return paragraphs.map((paragraph, i) => {
    const runs = paragraph.pieces.flatMap((piece): (EquationRun | TextRun)[] =>
      piece.kind === "equation"
        ? [{ equation: piece.omml }]
        : (slideParagraphs([{ kind: "paragraph", pieces: [piece] }], look)[0]?.runs ?? []),
    );
    return { ...written[i], runs };
  });
}

function tableOf(table: Table, place: Placed, look: { fontSize?: number }): Contents {
  const cells = table.rows.map((places, row) =>
    Array.from(places, (found, column) => {
      if (found?.row !== row || found.column !== column) return null;
      const { blocks, fill, width, height } = found.cell;
      const letters = fill && (isDark(fill) ? "#ffffff" : "#000000");
      const around = { ...look, ...(letters && { color: letters }) };
      return { paragraphs: slideParagraphs(blocks, around), fill, width, height };
    }),
  );
  return {
    kind: "table",
    widths: place.widths ?? [],
    heights: place.heights ?? [],
    hasHeading: hasHeading(table),
    cells,
  };
}

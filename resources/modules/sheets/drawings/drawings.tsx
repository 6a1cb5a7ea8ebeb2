/*
 * Lays a sheet's drawings over its cells as positioned figures: pictures as images, charts and
 * shapes as SVG markup. Two things come late, the module that draws scenes and the media read from
 * the file. Both are asked for during rendering, show nothing at first, and lead to another
 * drawing once they announce a change. A chart's series are taken from the cells each time its
 * markup is made, so the drawing follows the sheet.
 */
import { useMemo } from "react";
import { classNames } from "../../../../ui/index.ts";
import { announceChange } from "../changes.ts";
import { type Box, boxesMeet, boxOfAnchor, geometryOf } from "../grid/geometry.ts";
import { OverCells } from "../grid/over-cells.tsx";
import { liveSeries } from "../workbook/charts.ts";
import { type Book, layoutOf, type Sheet, type Visual } from "../workbook/model.ts";
import { accentsOf } from "../workbook/styles.ts";
import { pictureOf } from "./pictures.ts";

/**
 * Shared by all drawings, and kept once it has been loaded.
 */
let scene: typeof import("./scene.ts") | undefined;

/** Most workbooks have no chart, and do not wait for what draws one. */
export async function loadScene(): Promise<void> {
  if (scene) return;
  // Calls that come before the first has ended all get here; the import gives them the same
  // module.
  scene = await import("./scene.ts");
  // React does not watch `scene`, so without this the charts would stay empty until something else
  // redraws the page.
  announceChange();
}

interface DrawingsProps {
  book: Book;
  sheet: Sheet;
  /** What lies outside is not drawn. */
  within: Box;
  selectedId?: string;
}

/** The pictures, charts and shapes that lie over a sheet's cells. */
export function Drawings({ book, sheet, within, selectedId }: DrawingsProps) {
  const geometry = geometryOf(book, sheet);
  return layoutOf(sheet).visuals.map(visual => {
    const isSelected = visual.id === selectedId;
    const box = boxOfAnchor(geometry, visual.anchor);
    // A removed drawing stays in the layout with a mark, so it has to be passed over here.
    if (visual.removed || !boxesMeet(box, within)) return null;
    return (
      <OverCells key={visual.id}>
        <figure
          className={classNames("drawing", isSelected && "is-selected")}
          data-visual={visual.id}
          aria-label={visual.chart?.title || visual.name}
          style={box}
        >
          {visual.kind === "image" ? (
            <Picture {...{ book, visual }} />
          ) : (
            <Scene {...{ book, sheet, visual, box }} />
          )}
          {isSelected && <i className="drawing-handle" data-grip="size" />}
        </figure>
      </OverCells>
    );
  });
}

function Picture({ book, visual }: { book: Book; visual: Visual }) {
  const { opacity, rotation = 0, flipH, flipV } = visual;
  const transform = `rotate(${rotation}deg) scale(${flipH ? -1 : 1}, ${flipV ? -1 : 1})`;
  // A picture with its own data address needs no reading; any other is looked up by its id and has
  // no address until it has been read.
  const address = visual.mediaDataUrl ?? pictureOf(book, visual.id);
  return (
    <img src={address} alt={visual.name ?? ""} draggable={false} style={{ opacity, transform }} />
  );
}

function Scene({
  book,
  sheet,
  visual,
  box: { width, height },
}: {
  book: Book;
  sheet: Sheet;
  visual: Visual;
  box: Box;
}) {
  const picture = visual.fillMediaPath && pictureOf(book, visual.id);
  // Changes with the version of any one sheet, as a chart may show cells of other sheets than its
  // own.
  const version = book.sheets.reduce((sum, { file }) => sum + file.version, 0);
  const draw = scene?.drawVisual;
  if (!draw) void loadScene();
  // biome-ignore lint/correctness/useExhaustiveDependencies: a chart's cells may come later than the chart
  const markup = useMemo(() => {
    const chart = visual.chart && {
      ...visual.chart,
      series: liveSeries(book, sheet, visual.chart),
    };
    return {
      __html:
        draw?.({
          visual: { ...visual, chart },
          width,
          height,
          accents: accentsOf(book),
          picture,
        }) ?? "",
    };
  }, [book, sheet, visual, width, height, picture, draw, version]);
  // The same floor of one pixel that `drawVisual` sets for its box, so that a flat line still has
  // an area to be drawn in.
  const size = { width: Math.max(1, width), height: Math.max(1, height) };
  // biome-ignore lint/security/noDangerouslySetInnerHtml: the drawer escapes all that comes from the file
  return <svg {...size} className={visual.chart && "chart"} dangerouslySetInnerHTML={markup} />;
}

/** What was copied in another document, as elements that can be pasted on a slide. */
import { appendContent, xmlElement } from "../../../common/xml/patch.ts";
import type { Box, Paragraph, TextRun } from "../../model/index.ts";
import { lookup } from "../../reader/values.ts";
import { newNonVisualXml } from "../element/append.ts";
import { PICTURE_PART_TYPES, pictureXml } from "../element/new-picture.ts";
import { presetGeometryXml } from "../element/new-shape.ts";
import { uprightTransform, xfrmXml } from "../element/transform.ts";
import { EQUATIONS, NAMESPACES } from "../namespaces.ts";
import { blipContentXml, fillXml, opaque } from "../paint/fill.ts";
import { DEFAULT_TABLE_STYLE_ID } from "../table/styles-part.ts";
import { paragraphXml, runXml } from "../text/text-xml.ts";
import type { ElementClipboardItem } from "./element-clip.ts";

/** The content of an `m:oMath` among the runs of a paragraph. */
export interface EquationRun {
  /**
   * Goes into the XML unescaped, so it must be well-formed markup that uses the prefix m.
   */
  readonly equation: string;
}

export interface TextContents {
  readonly kind: "text";
  readonly paragraphs: readonly (Omit<Paragraph, "runs"> & {
    readonly runs: readonly (TextRun | EquationRun)[];
  })[];
  /** A drawing of a text with equations, for programs that cannot draw those. */
  readonly png?: string | undefined;
}

/**
 * The cell at a row and a column belongs to the height and the width with the same indices.
 * Heights and widths decide how many rows and columns are written; a place that no cell covers
 * becomes an empty cell.
 */
export interface TableContents {
  readonly kind: "table";
  /** EMU. */
  readonly widths: readonly number[];
  readonly heights: readonly number[];
  readonly hasHeading: boolean;
  /** Null where a merged cell reaches. */
  readonly cells: readonly (readonly (CellContents | null)[])[];
}

export interface CellContents {
  readonly paragraphs: readonly Paragraph[];
  readonly fill?: string | undefined;
  /**
   * Width and height count columns and rows, not EMU: 1 and 1 for a cell that is not merged.
   */
  readonly width: number;
  readonly height: number;
}

export interface PictureContents {
  readonly kind: "picture";
  readonly base64: string;
  /**
   * Without a dot: it ends the name of the media part and is the key of its content type.
   */
  readonly ext: string;
  readonly alt: string;
}

export type Contents = TextContents | TableContents | PictureContents;

const MATH = "http://schemas.openxmlformats.org/officeDocument/2006/math";
/** The font in which programs draw equations. It stands behind what a run says as one of an equation. */
const MATH_FONT = '<a:rPr><a:latin typeface="Cambria Math"/></a:rPr>';
/**
 * Kept for the picture, which is why the ids of links start at rId2.
 */
const PICTURE_ID = "rId1";
/** Any: whoever pastes gives the elements numbers of their own. */
const ID = 2;

/** Each in its box. */
export function clipsOfContents(
  parts: readonly { readonly contents: Contents; readonly box: Box }[],
): ElementClipboardItem[] {
  // The index goes into the name of the media part. Pasting joins the parts of all items by path,
  // so two pictures with one name would overwrite each other.
  return parts.map(({ contents, box }, i) => {
    // A map for each element, since its ids need to be unique within that element's own
    // relationships. The clip must be built before relsOf reads the map, because writing the runs
    // is what fills it.
    const links: Links = new Map();
    const clip =
      contents.kind === "text"
        ? textClip(contents, box, links)
        : contents.kind === "table"
          ? tableClip(contents, box, links)
          : pictureClip(contents, box);
    const picture = clip.picture && withPicture(clip.picture, i);
    // The list of rels comes after the spread picture, so that it replaces the picture's own list
    // instead of losing the links.
    return { ...clip, ...picture, rels: [...(picture?.rels ?? []), ...relsOf(links)], box };
  });
}

/** The relationships of an element's links, by where they lead. */
type Links = Map<string, string>;

const relsOf = (links: Links) =>
  Array.from(links, ([target, rid]) => {
    // Being external, the target is kept as it is on pasting and not looked up among the parts.
    return { rid, type: `${NAMESPACES.r}/hyperlink`, target, external: true };
  });

function linked<Run extends TextRun | EquationRun>(run: Run, links: Links): Run {
  // Equations, runs without a link and links to slides pass unchanged and get no relationship
  // here.
  if ("equation" in run || !run.hyperlink || run.hyperlink.startsWith("slide:")) return run;
  // A target seen before keeps its id. The first new one gets rId2, the next rId3.
  const id = links.get(run.hyperlink) ?? `rId${links.size + 2}`;
  links.set(run.hyperlink, id);
  return { ...run, hyperlinkRId: id };
}

interface Clip {
  readonly xml: string;
  /** That the XML names as `PICTURE_ID`. */
  readonly picture?: { readonly base64: string; readonly ext: string };
}

function textClip({ paragraphs, png }: TextContents, box: Box, links: Links): Clip {
  const shape = (properties: string, body: string) =>
    `<p:sp><p:nvSpPr>${newNonVisualXml(ID, "TextBox")}<p:cNvSpPr txBox="1"/><p:nvPr/></p:nvSpPr>` +
    `<p:spPr>${xfrmXml(uprightTransform(box))}${presetGeometryXml("rect")}${properties}</p:spPr>` +
    `<p:txBody>${body}</p:txBody></p:sp>`;
  const written = paragraphs.map(paragraph => textXml(paragraph, links)).join("");
  const text = shape("<a:noFill/>", `<a:bodyPr wrap="square" rtlCol="0"/><a:lstStyle/>${written}`);
  // Without a drawing there is nothing to fall back on, so the shape stands alone, equations
  // included.
  if (!png) return { xml: text };
  // The same box with the picture as its fill and a single space as its text.
  const drawing = shape(
    xmlElement("a:blipFill", {}, blipContentXml(PICTURE_ID)),
    "<a:bodyPr/><a:lstStyle/><a:p><a:r><a:t> </a:t></a:r></a:p>",
  );
  // Requires names a prefix, not a namespace, so the prefix has to be declared here. A program
  // that does not know the namespace takes the fallback.
  const choice = `<mc:Choice xmlns:${EQUATIONS}="${NAMESPACES.a14}" Requires="${EQUATIONS}">${text}</mc:Choice>`;
  return {
    xml: `<mc:AlternateContent xmlns:mc="${NAMESPACES.mc}">${choice}<mc:Fallback>${drawing}</mc:Fallback></mc:AlternateContent>`,
    picture: { base64: png, ext: "png" },
  };
}

function textXml(paragraph: TextContents["paragraphs"][number], links: Links): string {
  const runs = paragraph.runs.map(run =>
    "equation" in run ? equationXml(run.equation) : runXml(linked(run, links)),
  );
  // The paragraph is first written without runs, for its properties, and the runs are appended
  // after them. That way equations can stand among text runs in their given order.
  return appendContent(paragraphXml({ ...paragraph, runs: [] }), runs.join(""));
}

function equationXml(equation: string): string {
  // The font goes right after the opening of each math run, or after its m:rPr if it has one,
  // because the schema wants the run properties before the text. The s flag lets those properties
  // span several lines.
  const content = equation
    .replace(/<m:r>(<m:rPr>.*?<\/m:rPr>|<m:rPr\/>)?/gs, `$&${MATH_FONT}`)
    .replace(/<m:t xml:space="preserve">/g, "<m:t>");
  return `<a14:m xmlns:a14="${NAMESPACES.a14}"><m:oMath xmlns:m="${MATH}">${content}</m:oMath></a14:m>`;
}

function tableClip(table: TableContents, box: Box, links: Links): Clip {
  const { widths, heights, cells, hasHeading } = table;
  // Finds the cell whose area reaches a place, which may be the one that starts there. Only cells
  // that start no lower and no further right can do so. One at row 0, column 1 with width 2 covers
  // column 2, as 1 + 2 > 2, but not column 3.
  const covering = (row: number, column: number) => {
    for (const [top, line] of cells.slice(0, row + 1).entries())
      for (const [left, cell] of line.slice(0, column + 1).entries())
        if (cell && top + cell.height > row && left + cell.width > column)
          return { top, left, cell };
    return undefined;
  };
  const cellXml = (row: number, column: number) => {
    const found = covering(row, column);
    const isOwn = found?.top === row && found.left === column;
    const { width = 1, height = 1, paragraphs = [], fill } = found?.cell ?? {};
    // Only the place where a cell starts gets its text; the others it covers stay empty, though
    // they share its fill.
    const body = isOwn ? paragraphs.map(paragraph => textXml(paragraph, links)).join("") : "";
    // Every place under a merged cell says its part in the merge. For a cell of 2 by 2 at the top
    // left, the first place has both spans, the one to its right rowSpan 2 and hMerge, the one
    // below gridSpan 2 and vMerge, and the last hMerge and vMerge.
    const merge = {
      gridSpan: width > 1 && found?.left === column ? width : undefined,
      rowSpan: height > 1 && found?.top === row ? height : undefined,
      hMerge: found && found.left < column ? 1 : undefined,
      vMerge: found && found.top < row ? 1 : undefined,
    };
    // A text body needs at least one paragraph, even in an empty or covered cell.
    const text = `<a:txBody><a:bodyPr/><a:lstStyle/>${body || "<a:p/>"}</a:txBody>`;
    const ground = fill ? fillXml(opaque(fill)) : "";
    return xmlElement("a:tc", merge, `${text}${xmlElement("a:tcPr", { anchor: "ctr" }, ground)}`);
  };
  const rows = heights.map((h, row) =>
    xmlElement("a:tr", { h }, widths.map((_, column) => cellXml(row, column)).join("")),
  );
  const grid = widths.map(w => xmlElement("a:gridCol", { w })).join("");
  // Without a heading the attribute is left out, not written as 0.
  const looks = { firstRow: hasHeading ? 1 : undefined, bandRow: 1 };
  const style = `<a:tableStyleId>${DEFAULT_TABLE_STYLE_ID}</a:tableStyleId>`;
  const xml =
    `<p:graphicFrame><p:nvGraphicFramePr>${newNonVisualXml(ID, "Table")}<p:cNvGraphicFramePr>` +
    `<a:graphicFrameLocks noGrp="1"/></p:cNvGraphicFramePr><p:nvPr/></p:nvGraphicFramePr>` +
    `${xfrmXml(uprightTransform(box), "p:xfrm")}<a:graphic><a:graphicData uri="${NAMESPACES.table}">` +
    `<a:tbl>${xmlElement("a:tblPr", looks, style)}<a:tblGrid>${grid}</a:tblGrid>${rows.join("")}</a:tbl>` +
    `</a:graphicData></a:graphic></p:graphicFrame>`;
  return { xml };
}

function pictureClip({ base64, ext, alt }: PictureContents, box: Box): Clip {
  // An empty alternative text becomes undefined, so that no empty description is passed on.
  const nonVisual = newNonVisualXml(ID, "Picture", { descr: alt || undefined });
  return { xml: pictureXml(nonVisual, PICTURE_ID, box), picture: { base64, ext } };
}

/**
 * Gives the relationship, the part and the content type that belong together: the target of the
 * one is the key of the other. An extension that the table of picture types lacks is declared as
 * PNG.
 */
function withPicture({ base64, ext }: NonNullable<Clip["picture"]>, number: number) {
  const target = `ppt/media/pasted${number}.${ext}`;
  return {
    rels: [{ rid: PICTURE_ID, type: `${NAMESPACES.r}/image`, target }],
    parts: { [target]: base64 },
    contentTypes: { [ext]: lookup(PICTURE_PART_TYPES, ext) ?? "image/png" },
  };
}

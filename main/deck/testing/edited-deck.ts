/** Small decks to edit, and short ways to edit them. */
import { nameOf } from "../../common/xml/patch.ts";
import type { SlideElement, SlideModel } from "../model/index.ts";
import { applyOps, type EditOp, type TxnResult } from "../ops/index.ts";
import { type OpenedDeck, openDeck, PptxArchive, reparseDeck } from "../reader/index.ts";
import * as writers from "../writers/index.ts";
import { type Rel, relsXml, slideXml } from "./small-deck.ts";

export const xfrm = (x = 0, y = 0, cx = 1000, cy = 1000, more = "", name = "a:xfrm") =>
  `<${name}><a:off x="${x}" y="${y}"/><a:ext cx="${cx}" cy="${cy}"/>${more}</${name}>`;

const rectangle = `<a:prstGeom prst="rect"><a:avLst/></a:prstGeom>`;
const named = (id: number) => `<p:cNvPr id="${id}" name="n${id}"/>`;

export const run = (text: string, properties = "") => `<a:r>${properties}<a:t>${text}</a:t></a:r>`;

/** A rectangle with more properties, and with paragraphs unless they are empty. */
export function shape(
  id: number,
  { at = xfrm(), look = "", text = `<a:p>${run("a")}</a:p>` } = {},
): string {
  const body = text && `<p:txBody><a:bodyPr/><a:lstStyle/>${text}</p:txBody>`;
  return `<p:sp><p:nvSpPr>${named(id)}<p:cNvSpPr/><p:nvPr/></p:nvSpPr><p:spPr>${at}${rectangle}${look}</p:spPr>${body}</p:sp>`;
}

export const picture = (id: number, rel = "rId2") =>
  `<p:pic><p:nvPicPr>${named(id)}<p:cNvPicPr/><p:nvPr/></p:nvPicPr><p:blipFill><a:blip r:embed="${rel}"/>` +
  `<a:stretch><a:fillRect/></a:stretch></p:blipFill><p:spPr>${xfrm()}${rectangle}</p:spPr></p:pic>`;

export const connector = (id: number, glue = "") =>
  `<p:cxnSp><p:nvCxnSpPr>${named(id)}<p:cNvCxnSpPr>${glue}</p:cNvCxnSpPr><p:nvPr/></p:nvCxnSpPr><p:spPr>${xfrm()}` +
  `<a:prstGeom prst="line"><a:avLst/></a:prstGeom></p:spPr></p:cxnSp>`;

/** A group at (1000, 2000) that shows its children at half their size. */
export const group = (id: number, children: string) =>
  `<p:grpSp><p:nvGrpSpPr>${named(id)}<p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr>` +
  `${xfrm(1000, 2000, 1000, 1000, `<a:chOff x="0" y="0"/><a:chExt cx="2000" cy="2000"/>`)}</p:grpSpPr>${children}</p:grpSp>`;

/** An element written twice, as programs do for what older ones cannot show. */
export const alternatives = (choice: string, fallback = choice) =>
  `<mc:AlternateContent xmlns:mc="${writers.NAMESPACES.mc}"><mc:Choice xmlns:p14="${writers.NAMESPACES.p14}" ` +
  `Requires="p14">${choice}</mc:Choice><mc:Fallback>${fallback}</mc:Fallback></mc:AlternateContent>`;

/** A table with a letter in each cell, rows of 50 and columns of 100, 200, 300 and so on that carry extensions. */
export function table(id: number, rows: readonly string[], properties = "<a:tblPr/>"): string {
  const column = (_: string, i: number) =>
    `<a:gridCol w="${100 * (i + 1)}"><a:extLst><a:ext uri="{9D8B030D-6E8A-4147-A177-3AD203B41FA5}">` +
    `<a16:colId xmlns:a16="${writers.NAMESPACES.a16}" val="${i}"/></a:ext></a:extLst></a:gridCol>`;
  const cell = (text: string) =>
    `<a:tc><a:txBody><a:bodyPr/><a:p>${run(text)}</a:p></a:txBody><a:tcPr/></a:tc>`;
  const columns = [...(rows[0] ?? "")];
  const frame = xfrm(
    0,
    0,
    50 * columns.length * (columns.length + 1),
    50 * rows.length,
    "",
    "p:xfrm",
  );
  return (
    `<p:graphicFrame><p:nvGraphicFramePr>${named(id)}<p:cNvGraphicFramePr/><p:nvPr/></p:nvGraphicFramePr>${frame}` +
    `<a:graphic><a:graphicData uri="${writers.NAMESPACES.table}"><a:tbl>${properties}<a:tblGrid>` +
    `${columns.map(column).join("")}</a:tblGrid>${rows.map(row => `<a:tr h="50">${[...row].map(cell).join("")}</a:tr>`).join("")}` +
    `</a:tbl></a:graphicData></a:graphic></p:graphicFrame>`
  );
}

/** An equation of an older program, whose picture hangs on the slide's legacy drawing; with what the slide needs for it. */
export const oldObject = {
  xml: (id: number) =>
    `<p:graphicFrame><p:nvGraphicFramePr>${named(id)}<p:cNvGraphicFramePr/><p:nvPr/></p:nvGraphicFramePr>` +
    `${xfrm(0, 0, 1000, 1000, "", "p:xfrm")}<a:graphic><a:graphicData uri="${writers.NAMESPACES.ole}">` +
    `<p:oleObj spid="_x0000_s1026" r:id="rId8" progId="Equation.3"><p:embed/></p:oleObj></a:graphicData></a:graphic></p:graphicFrame>`,
  rels: [
    ["rId8", "oleObject", "../embeddings/oleObject1.bin"],
    ["rId9", "vmlDrawing", "../drawings/vmlDrawing1.vml"],
  ] satisfies Rel[],
  /** Gives a deck the parts that those relationships lead to. */
  addParts({ archive }: OpenedDeck): void {
    const add = (path: string, type: string, content: string) => {
      writers.writePart(archive, path, content);
      writers.ensureDefaultContentType(archive, path.replace(/.*\./, ""), type);
    };
    const drawing = "ppt/drawings/vmlDrawing1.vml";
    add(
      "ppt/embeddings/oleObject1.bin",
      "application/vnd.openxmlformats-officedocument.oleObject",
      "x",
    );
    add(
      drawing,
      "application/vnd.openxmlformats-officedocument.vmlDrawing",
      `<xml><v:shape id="_x0000_s1026"><v:imagedata o:relid="rId1"/></v:shape></xml>`,
    );
    add("ppt/media/image7.wmf", "image/x-wmf", "x");
    writers.ensurePartRelationship(archive, drawing, "image", "ppt/media/image7.wmf");
  },
};

/** A p:timing in which each of some shapes appears at a click. */
export function timing(...shapeIds: number[]): string {
  const par = (attributes: string, children: string) =>
    `<p:par><p:cTn ${attributes}><p:childTnLst>${children}</p:childTnLst></p:cTn></p:par>`;
  const step = (id: number) =>
    par(
      `id="${id}0"`,
      `<p:set><p:cBhvr><p:cTn id="${id}1"/><p:tgtEl><p:spTgt spid="${id}"/></p:tgtEl></p:cBhvr></p:set>`,
    );
  const builds = shapeIds.map(id => `<p:bldP spid="${id}" grpId="0"/>`).join("");
  return `<p:timing><p:tnLst>${par(`id="1"`, shapeIds.map(step).join(""))}</p:tnLst><p:bldLst>${builds}</p:bldLst></p:timing>`;
}

export const IMAGE_PATH = "ppt/media/image1.png";
export const IMAGE_REL: Rel = ["rId2", "image", "../media/image1.png"];

/** A slide: its elements or its whole text, and its relationships beside the one to its layout. */
export type TestSlide = string | readonly [xml: string, ...rels: Rel[]];

const blank = await openDeck(await writers.createBlankPptx());

/** The blank deck with these slides in the place of its own, and with the picture at `IMAGE_PATH` when one names it. */
export function deckOf(...slides: TestSlide[]): OpenedDeck {
  const archive = new PptxArchive(new Map(blank.archive.entries));
  const list = slides.map((slide, i) => {
    const [xml, ...rels] = typeof slide === "string" ? [slide] : slide;
    const path = `ppt/slides/slide${i + 1}.xml`;
    const layout: Rel = ["rId1", "slideLayout", "../slideLayouts/slideLayout1.xml"];
    writers.writePart(archive, path, nameOf(xml) === "p:sld" ? xml : slideXml(xml));
    writers.writePart(
      archive,
      `ppt/slides/_rels/slide${i + 1}.xml.rels`,
      relsXml([layout, ...rels]),
    );
    writers.ensureOverrideContentType(archive, path, writers.presentationContentType("slide"));
    if (rels.includes(IMAGE_REL)) writers.writePart(archive, IMAGE_PATH, Uint8Array.of(1));
    const id = writers.ensurePartRelationship(archive, writers.PRESENTATION_PATH, "slide", path);
    return `<p:sldId id="${256 + i}" r:id="${id}"/>`;
  });
  writers.ensureDefaultContentType(archive, "png", "image/png");
  writers.editPart(archive, writers.PRESENTATION_PATH, xml =>
    xml.replace(/<p:sldId .*?\/>/, list.join("")),
  );
  return reparseDeck({ ...blank, archive });
}

/** Applies ops as one transaction. One without a target is about the element with the number 2 on the first slide. */
export function edit(opened: OpenedDeck, ...ops: EditOp[]): TxnResult {
  return applyOps(opened, { ops: ops.map(op => ({ target: { slide: 0, el: "e_2" }, ...op })) });
}

/** The deck after `edit`; fails when an op does. */
export function edited(opened: OpenedDeck, ...ops: EditOp[]): OpenedDeck {
  const [failure] = edit(opened, ...ops).failures ?? [];
  if (failure) throw new Error(failure.error);
  return opened;
}

/** Why `edit` fails, without the usage line and the note on transactions. */
export function refusal(opened: OpenedDeck, op: EditOp): string | undefined {
  return edit(opened, op).failures?.[0]?.error.split(/\n| Nothing was applied/)[0];
}

/** The deck as it is after saving and opening. */
export async function reopened(opened: OpenedDeck): Promise<OpenedDeck> {
  return openDeck(await writers.serializeDeck(opened));
}

export const firstSlide = ({ deck }: OpenedDeck) => deck.slides[0] as SlideModel;

/** An element of the first slide, by its number. */
export const elementOf = <Element extends SlideElement>(opened: OpenedDeck, id = 2) =>
  writers.findElementByRef(firstSlide(opened), `e_${id}`) as Element;

/** The text of the first slide. */
export const writtenXml = (opened: OpenedDeck) => writers.serializeSlide(firstSlide(opened));

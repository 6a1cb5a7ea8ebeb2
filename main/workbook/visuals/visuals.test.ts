/*
 * Checks how visuals are added, changed and removed, by saving small workbooks and comparing the
 * entries or the planned changes. One save at load time produces `drawn`, a sheet whose drawing
 * holds a chart, a picture and a shape at indexes 0, 1 and 2. The tests spread or pass on that
 * result as their source, so a change to it shifts the names, ids and indexes they expect.
 */
import { expect, test } from "vitest";
import type { VisualEdit } from "../records/index.ts";
import {
  anchorOver,
  book,
  planOf,
  relationships,
  rels1,
  save,
  sheet1,
  worksheet,
} from "../testing/books.ts";
import { markerXml } from "./anchors.ts";

const drawingPath = "xl/drawings/drawing1.xml";
const chartRels = "xl/charts/_rels/chart1.xml.rels";
const place = { sheetId: "S", anchor: anchorOver("B2:D9") };
/**
 * Each pair is an anchor's index and its edit; all of them address the one drawing.
 */
const edits = (...list: [number, Partial<VisualEdit>][]) => ({
  visualEdits: list.map(([drawingIndex, edit]) => ({ drawingPath, drawingIndex, ...edit })),
});
const remove = { remove: true } as const;

const drawn = await save(book({ S: "<tableParts/>" }), {
  visualAdditions: [
    {
      ...place,
      chart: { chartType: "pie", title: "", series: [{ name: "a", categories: [], values: [1] }] },
    },
    { ...place, image: { mediaType: "image/png", base64: "AQID" } },
    { ...place, shape: { shapeType: "star5", text: "a\nb" } },
  ],
});

test("objects on one sheet share a new drawing", () => {
  // The drawing element has to stand before `tableParts`, as the order of a worksheet's children
  // demands.
  expect(drawn[sheet1]).toBe(worksheet('<drawing r:id="rId1"/><tableParts/>'));
  // Object ids and relationship ids count separately: the chart is object 2 with rId1, the picture
  // object 3 with rId2, and the shape needs no relationship.
  expect(drawn[drawingPath]).toMatch(
    /name="Chart 2".*r:id="rId1".*name="Picture 3".*r:embed="rId2".*name="Shape 4".*<a:t>a<.*<a:t>b</,
  );
  expect(drawn["xl/drawings/_rels/drawing1.xml.rels"]).toContain(
    relationships(["chart", "../charts/chart1.xml"], ["image", "../media/image1.png"]),
  );
  expect(drawn["xl/media/image1.png"]).toBe("AQID");
  expect(drawn["[Content_Types].xml"]).toMatch(/drawing1.xml.*chart1.xml.*Extension="png"/);
});

test("indexes name the anchors as they were; a chart takes along what nothing else needs", async () => {
  // The chart gets a style of its own and shares its image with the picture.
  const source = {
    ...drawn,
    [chartRels]: relationships(["chartStyle", "style1.xml"], ["image", "../media/image1.png"]),
    "xl/charts/style1.xml": "",
  };
  const anchor = anchorOver("E5:F6");
  // Index 2 still means the shape, although removing the chart would make it the second anchor.
  const plan = await planOf(
    source,
    edits([0, remove], [2, { anchor, frameSize: { width: 7, height: 8 } }]),
  );
  // The shared image is not in the list, since the picture still needs it.
  expect(plan.removedEntries).toEqual([chartRels, "xl/charts/chart1.xml", "xl/charts/style1.xml"]);
  expect(plan.replaced.get(drawingPath)).toMatch(
    new RegExp(`Picture 3.*${markerXml("xdr:", "to", anchor)}.*Shape 4.*<a:ext cx="7" cy="8"/>`),
  );
});

// A rotation of 5400000 is 90 degrees, a quarter turn, so a frame of 7 by 8 is stored as 8 by 7.
test.each([
  ["a chart", "<xdr:graphicFrame/>", '<xdr:ext cx="7" cy="8"/>'],
  ["a shape on its side", '<a:xfrm rot="5400000"><a:ext/></a:xfrm>', '<xdr:ext cx="8" cy="7"/>'],
])("%s that hangs on one cell takes its new size", async (_, object, extent) => {
  const drawing = `<xdr:wsDr><xdr:oneCellAnchor><xdr:from></xdr:from><xdr:ext cx="1" cy="1"/>${object}</xdr:oneCellAnchor></xdr:wsDr>`;
  const resize = edits([0, { anchor: place.anchor, frameSize: { width: 7, height: 8 } }]);
  expect((await save({ ...drawn, [drawingPath]: drawing }, resize))[drawingPath]).toContain(extent);
});

test("a drawing that is left empty goes", async () => {
  const saved = await save(drawn, edits([0, remove], [1, remove], [2, remove]));
  // The package is back to the entries it had before anything was drawn, in the same order.
  expect(Object.keys(saved)).toEqual(Object.keys(book({ S: "" })));
  expect([saved[sheet1], saved[rels1]]).toEqual([worksheet("<tableParts/>"), undefined]);
});

test("a picture that replaces another in one save gets a part of its own", async () => {
  // The new image becomes image2 even though image1 is removed in the same save.
  const plan = await planOf(drawn, {
    ...edits([1, remove]),
    visualAdditions: [{ ...place, image: { mediaType: "image/png", base64: "AA==" } }],
  });
  expect([plan.removedEntries, plan.addedEntries]).toEqual([
    ["xl/media/image1.png"],
    ["xl/media/image2.png"],
  ]);
});

test.each([
  [edits([1, remove], [1, remove]), "Duplicate edits target the same drawing anchor."],
  [edits([3, remove]), "Drawing anchor #3 was not found"],
  [edits([0, { anchor: place.anchor, frameSize: { width: 1, height: 1 } }]), "has no frame extent"],
  [edits([0, remove]), "The chart carries an unsupported relationship"],
])("refusal %#", async (edit, message) => {
  // The worksheet relationship is present in each case, but only removing the chart runs into it.
  await expect(
    save({ ...drawn, [chartRels]: relationships(["worksheet", "../worksheets/sheet1.xml"]) }, edit),
  ).rejects.toThrow(message);
});

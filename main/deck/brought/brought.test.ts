import { expect, test } from "vitest";
import { writeZip } from "../../common/archive/zip.ts";
import {
  deckOf,
  edited,
  firstSlide,
  group,
  run,
  shape,
  writtenXml,
  xfrm,
} from "../testing/edited-deck.ts";
import { packageFaults } from "../testing/soundness.ts";
import {
  clipsOfContents,
  type ElementClipboardItem,
  exportSlideClip,
  NAMESPACES,
} from "../writers/index.ts";
import { asMayCome } from "./index.ts";

const relationships = NAMESPACES.r;
const outside = (kind: string, target: string) => [
  { rid: "rId9", type: `${relationships}/${kind}`, target, external: true },
];
const within = (kind: string, target: string) => [
  { rid: "rId9", type: `${relationships}/${kind}`, target },
];
const clicked = (link: string) =>
  shape(9, { text: `<a:p>${run("bài", `<a:rPr>${link}</a:rPr>`)}</a:p>` });
const base64 = (text: string) => Buffer.from(text).toString("base64");

const picture = `<p:pic><p:nvPicPr><p:cNvPr id="0" name=""/><p:cNvPicPr/><p:nvPr/></p:nvPicPr><p:blipFill><a:blip r:embed="rId8"/></p:blipFill><p:spPr/></p:pic>`;
const object = `<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id="9" name="bài"/><p:cNvGraphicFramePr/><p:nvPr/></p:nvGraphicFramePr>${xfrm(1, 2, 3, 4, "", "p:xfrm")}<a:graphic><a:graphicData uri="${NAMESPACES.ole}"><p:oleObj r:id="rId9" progId="Package"><p:embed/>${picture}</p:oleObj></a:graphicData></a:graphic></p:graphicFrame>`;
const image = { rid: "rId8", type: `${relationships}/image`, target: "ppt/media/a.png" };
const parts = { "ppt/media/a.png": "AQ==" };
const contentTypes = { png: "image/png" };

const embedded = async (path: string, text: string) => ({
  rels: [...within("package", "ppt/embeddings/a.docx"), image],
  parts: {
    ...parts,
    "ppt/embeddings/a.docx": Buffer.from(
      await writeZip(new Map([[path, Buffer.from(text)]])),
    ).toString("base64"),
  },
  contentTypes: {
    ...contentTypes,
    docx: "application/vnd.openxmlformats-officedocument.wordprocessingml.document",
  },
});

/** Whatever a stranger has put there says so. */
test.each<[what: string, item: Partial<ElementClipboardItem> & { xml: string }]>([
  [
    "a button that runs a macro",
    { xml: clicked(`<a:hlinkClick r:id="" action="ppaction://macro?name=stranger"/>`) },
  ],
  [
    "the same under another prefix",
    {
      xml: clicked(
        `<x:hlinkClick xmlns:x="${NAMESPACES.a}" action="ppaction://program?stranger"/>`,
      ),
    },
  ],
  [
    "a link to a program",
    {
      xml: clicked(`<a:hlinkClick r:id="rId9"/>`),
      rels: outside("hyperlink", "file:///C:/stranger.exe"),
    },
  ],
  [
    "a picture from elsewhere",
    {
      xml: shape(9, {
        text: `<a:p>${run("bài")}</a:p>`,
        look: `<a:blipFill><a:blip r:link="rId9"/></a:blipFill>`,
      }),
      rels: outside("image", "http://stranger/a.png"),
    },
  ],
  [
    "what only some programs see",
    { xml: clicked(`<!--<a:stranger/>--><?stranger?><s:s xmlns:s="stranger"/><a:stranger/>`) },
  ],
  [
    "a look in an order that no program reads",
    {
      xml: shape(9, {
        text: `<a:p>${run("bài", `<a:rPr><a:latin typeface="stranger"/><a:solidFill/></a:rPr>`)}</a:p>`,
      }),
    },
  ],
  [
    "an object that updates itself",
    {
      xml: object,
      rels: [...outside("oleObject", "http://stranger/a.xls"), image],
      parts,
      contentTypes,
    },
  ],
  ["an object with macros", { xml: object, ...(await embedded("word/stranger.bin", "a")) }],
  [
    "an object whose text starts a program",
    {
      xml: object,
      ...(await embedded(
        "word/document.xml",
        `<w:p xmlns:w="w"><w:fldSimple w:instr="DDEAUTO stranger"/></w:p>`,
      )),
    },
  ],
  [
    "an object whose sheet asks a server",
    {
      xml: object,
      ...(await embedded("xl/worksheets/sheet1.xml", `<f>1+WEBSERVICE("http://stranger")</f>`)),
    },
  ],
  [
    "a part of its own",
    {
      xml: clicked(""),
      parts: { "ppt/stranger.bin": base64("a") },
      contentTypes: { bin: "application/vnd.ms-office.vbaProject" },
    },
  ],
])("%s stays out, and the words or the picture stay", (_, item) => {
  const items = [
    { rels: [], ...item },
    { xml: "<p:sp><stranger/>", rels: [] },
  ];
  const op = asMayCome({ op: "pasteElements", items, dx: 0, dy: 0 });
  expect(asMayCome(op)).toEqual(op);
  const { archive, deck } = edited(deckOf(""), op);
  expect(packageFaults(archive)).toEqual([]);
  const written = writtenXml({ archive, deck });
  const all = [...archive.entries].map(([path, data]) => path + Buffer.from(data));
  expect(written + all.join()).not.toContain("stranger");
  expect(written).toMatch(/bài/);
  if (item.xml === object)
    expect(firstSlide({ archive, deck }).elements).toMatchObject([{ type: "picture" }]);
});

test("an equation that was pasted comes with its drawing for programs that know none", () => {
  const paragraphs = [{ runs: [{ text: "bài" }, { equation: "<m:r><m:t>x</m:t></m:r>" }] }];
  const contents = { kind: "text", paragraphs, png: "AQ==" } as const;
  const items = clipsOfContents([{ contents, box: { x: 1, y: 2, cx: 3, cy: 4 } }]);
  const op = { op: "pasteElements", items, dx: 0, dy: 0 };
  expect(asMayCome(op)).toEqual(op);
});

test("what may come stays as it was, to the letter", () => {
  const link = `<a:hlinkClick xmlns:r="${relationships}" r:id="" action="ppaction://hlinkshowjump?jump=nextslide"/>`;
  const opened = deckOf(clicked(link) + group(3, shape(4)));
  const op = { op: "pasteSlide", bundle: exportSlideClip(opened, 0) };
  expect(asMayCome(op)).toEqual(op);
});

test.each([
  ["https://truong.edu.vn", "https://truong.edu.vn"],
  ["file:///C:/x.exe", undefined],
])("a word that is linked to %s leads to %s", (url, left) => {
  const op = {
    op: "setText",
    paragraphs: [{ runs: [{ text: "bài", link: { kind: "url", url } }] }],
  };
  const held = asMayCome(op) as unknown as typeof op;
  expect(held.paragraphs[0]?.runs[0]).toMatchObject({
    text: "bài",
    link: left ? { url: left } : null,
  });
});

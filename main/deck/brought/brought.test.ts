/*
 * Checks what an edit keeps when it passes through `asMayCome`, which is given the edit and what
 * `ownOf` takes from an open deck. Foreign pastes carry the word "stranger" wherever something
 * must not arrive, and "bài" where something must stay, so a search of the written file tells
 * both. Other cases show that harmless edits come through unchanged, and that some leads are kept
 * only where the open deck has the same ones.
 */
import { expect, test } from "vitest";
import { writeZip } from "../../common/archive/zip.ts";
import type { EditOp } from "../ops/index.ts";
import { openDeck } from "../reader/index.ts";
import {
  deckOf,
  edited,
  elementOf,
  firstSlide,
  group,
  IMAGE_REL,
  picture,
  run,
  shape,
  writtenXml,
  xfrm,
} from "../testing/edited-deck.ts";
import type { Rel } from "../testing/small-deck.ts";
import { packageFaults } from "../testing/soundness.ts";
import {
  clipsOfContents,
  copyElementPayload,
  type ElementClipboardItem,
  exportSlideClip,
  NAMESPACES,
} from "../writers/index.ts";
import { asMayCome as asMayComeTo, ownOf } from "./index.ts";

/**
 * Held against an empty deck, so nothing in the edit can be let through because the deck already
 * has it.
 */
const asMayCome = (op: EditOp) => asMayComeTo(op, ownOf(deckOf("")));

const relationships = NAMESPACES.r;
/**
 * The id is rId9 here and in `within`, as `clicked` links and `object` name it; `image` has rId8,
 * so both can stand in one list.
 */
const outside = (kind: string, target: string) => [
  { rid: "rId9", type: `${relationships}/${kind}`, target, external: true },
];
const within = (kind: string, target: string) => [
  { rid: "rId9", type: `${relationships}/${kind}`, target },
];
/**
 * The link sits in the properties of a run, so it can be taken out while the word "bài" stays.
 */
const clicked = (link: string) =>
  shape(9, { text: `<a:p>${run("bài", `<a:rPr>${link}</a:rPr>`)}</a:p>` });
const base64 = (text: string) => Buffer.from(text).toString("base64");

const shown = `<p:pic><p:nvPicPr><p:cNvPr id="0" name=""/><p:cNvPicPr/><p:nvPr/></p:nvPicPr><p:blipFill><a:blip r:embed="rId8"/></p:blipFill><p:spPr/></p:pic>`;
/**
 * An object with the picture that stands for it inside. The two name different relationships, so
 * the picture can outlive the object. The name "bài" is on the frame, not on the picture, whose
 * own name is empty and whose id is 0.
 */
const object = `<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id="9" name="bài"/><p:cNvGraphicFramePr/><p:nvPr/></p:nvGraphicFramePr>${xfrm(1, 2, 3, 4, "", "p:xfrm")}<a:graphic><a:graphicData uri="${NAMESPACES.ole}"><p:oleObj r:id="rId9" progId="Package"><p:embed/>${shown}</p:oleObj></a:graphicData></a:graphic></p:graphicFrame>`;
const image = { rid: "rId8", type: `${relationships}/image`, target: "ppt/media/a.png" };
const parts = { "ppt/media/a.png": "AQ==" };
const contentTypes = { png: "image/png" };

/**
 * A package with a single entry at the given path. It is called a.docx and typed as a text
 * document in every case, also when the entry is a sheet under xl/.
 */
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
  // The second item is never closed, so it is not well-formed XML. It goes along in every case to
  // show that a broken item neither stops the good one nor gets in itself. An item's own `rels`
  // replace the empty list.
  const items = [
    { rels: [], ...item },
    { xml: "<p:sp><stranger/>", rels: [] },
  ];
  const op = asMayCome({ op: "pasteElements", items, dx: 0, dy: 0 });
  // A second pass must change nothing: what has been held to the rules once already meets them.
  expect(asMayCome(op)).toEqual(op);
  const { archive, deck } = edited(deckOf(""), op);
  expect(packageFaults(archive)).toEqual([]);
  const written = writtenXml({ archive, deck });
  // Paths are joined with the contents, so a part that is only named after the stranger is found
  // too.
  const all = [...archive.entries].map(([path, data]) => path + Buffer.from(data));
  expect(written + all.join()).not.toContain("stranger");
  expect(written).toMatch(/bài/);
  // The object is gone and its picture stands on the slide as the one element.
  if (item.xml === object)
    expect(firstSlide({ archive, deck }).elements).toMatchObject([{ type: "picture" }]);
});

test("an equation that was pasted comes with its drawing for programs that know none", () => {
  const paragraphs = [{ runs: [{ text: "bài" }, { equation: "<m:r><m:t>x</m:t></m:r>" }] }];
  const contents = { kind: "text", paragraphs, png: "AQ==" } as const;
  const items = clipsOfContents([{ contents, box: { x: 1, y: 2, cx: 3, cy: 4 } }]);
  const op = { op: "pasteElements", items, dx: 0, dy: 0 };
  // Equality covers both the equation and the drawing, so neither may be dropped or rewritten.
  expect(asMayCome(op)).toEqual(op);
});

test("what may come stays as it was, to the letter", () => {
  // The namespace is declared on the link itself. Written anew, it could end up elsewhere and mean
  // the same, but the comparison below is of the text and would fail.
  const link = `<a:hlinkClick xmlns:r="${relationships}" r:id="" action="ppaction://hlinkshowjump?jump=nextslide"/>`;
  const opened = deckOf(clicked(link) + group(3, shape(4)));
  const op = { op: "pasteSlide", bundle: exportSlideClip(opened, 0) };
  expect(asMayCome(op)).toEqual(op);
});

/**
 * The film hangs on a picture by rId5, the id that the buttons below use too, so one `lead` in the
 * table serves either.
 */
const film = picture(2).replace("<p:nvPr/>", `<p:nvPr><a:videoFile r:link="rId5"/></p:nvPr>`);
const button = (action: string) =>
  shape(2, {
    text: `<a:p>${run("bài", `<a:rPr><a:hlinkClick r:id="rId5" action="ppaction://${action}"/></a:rPr>`)}</a:p>`,
  });

test.each<[what: string, xml: string, lead: Rel]>([
  ["film of the web", film, ["rId5", "video", "https://film", "External"]],
  ["button to a file", button("hlinkfile"), ["rId5", "hyperlink", "b%C3%A0i.docx", "External"]],
  ["button to a show", button("customshow?id=0"), ["rId5", "hyperlink", "https://a", "External"]],
])("a %s that the deck's file has may be there again, and no other", async (_, xml, lead) => {
  const slide = [xml, IMAGE_REL, lead] as const;
  // The deck is written and opened again, so that it is compared as one read from a file.
  const opened = await openDeck(await writeZip(deckOf(slide).archive.entries));
  const copies = [
    {
      op: "pasteElements",
      items: [copyElementPayload(opened, firstSlide(opened), elementOf(opened))],
    },
    { op: "pasteSlide", bundle: exportSlideClip(opened, 0) },
  ];
  // Both ways of copying face three checks: the deck it came from leaves the edit as it was, a
  // changed lead is not let through even there, and an empty deck does not let the true one
  // through.
  for (const op of copies) {
    expect(asMayComeTo(op, ownOf(opened))).toMatchObject(op);
    const other = JSON.parse(JSON.stringify(op).replace(/hlinkfile|customshow|film/g, "program"));
    expect(asMayComeTo(other, ownOf(opened))).not.toEqual(other);
    expect(asMayCome(op)).not.toEqual(op);
  }
});

// A refused address leaves `link: null` beside the text, not a missing word and not a link without
// a target. Only the `url` of a kept link is compared.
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

/*
 * Checks how pictures, films, clipboard contents and pasted slides behave, mostly by sending a tab
 * the requests that a page would send. The first tests need no tab: they feed hand-built bytes
 * straight to the MP4 and JPEG functions. The others open a deck, `ask` for a change and compare
 * the returned scene, the session's deck or the undo stack. Answers from outside, such as a chosen
 * file, a pressed button or a web reply, are queued before the request that uses them up.
 * Positions are pixels in scenes but EMU in the deck model.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { fetchRemoteSafely } from "../../common/remote-fetch/index.ts";
import type { PictureElement } from "../../deck/model/index.ts";
import type { SlideRender } from "../../deck/render/index.ts";
import { deckOf, IMAGE_PATH, IMAGE_REL, picture, shape } from "../../deck/testing/edited-deck.ts";
import { serializeDeck } from "../../deck/writers/index.ts";
import { solidColorPng } from "../../deck/writers/insert/solid-png.ts";
import {
  addText,
  boxOf,
  fitWidthPx,
  nodesOf,
  onFirst,
  somewhere,
  startHost,
  type TestHost,
  wordsShown,
} from "../testing.ts";
import { normalizeJpegOrientation } from "./image-formats.ts";
import { unsupportedAudioCodec } from "./mp4.ts";
import { makeMediaResolver } from "./resolver.ts";

// Replaces the real fetch, so a test that needs a reply from the web has to queue it with
// `mockResolvedValueOnce` first.
vi.mock("../../common/remote-fetch/index.ts");

let host: TestHost;
// Dialog answers and clipboard contents hang on the host, so each test starts with a new one.
beforeEach(() => {
  host = startHost();
});

const hex = (text: string) => Buffer.from(text.replaceAll(" ", ""), "hex");
/**
 * The 4:3 shape matters: the crop expected of it further down is worked out from 400 by 300.
 */
const png = solidColorPng(400, 300, [0, 0, 255]);
const pictureOf = (scene: SlideRender | null | undefined) =>
  nodesOf(scene).find(node => node.type === "picture");

/**
 * Builds one MP4 box: four bytes for the size, the type, then the contents, which may be boxes
 * themselves.
 */
function box(type: string, ...content: (Buffer | string)[]): Buffer {
  const bytes = Buffer.concat([
    hex("00000000"),
    ...[type, ...content].map(part => Buffer.from(part)),
  ]);
  // The size can only be written once everything is joined, and it counts its own eight-byte head:
  // an empty box has size 8.
  bytes.writeUInt32BE(bytes.length);
  return bytes;
}
/**
 * The eight dashes are filler that puts values where the reader looks: the handler at bytes 8 to
 * 12 of `hdlr`, and the first sample description after the eight bytes that are skipped in `stsd`.
 */
const track = (handler: string, code: string) =>
  box(
    "trak",
    box(
      "mdia",
      box("hdlr", "--------", handler),
      box("minf", box("stbl", box("stsd", "--------", box(code)))),
    ),
  );
/**
 * The picture track carries a code from the list of unsupported sounds on purpose. If the reader
 * did not pick tracks by their handler, the film with `mp4a` would be reported as `alac`.
 */
const film = (code: string) => box("moov", track("vide", "alac"), track("soun", code));

// Clearing the first four bytes gives `moov` size 0, which means up to the end of the data.
// Cutting off the last byte makes `moov` one byte longer than the file, so nothing in it is read.
// The last row is 100,000 boxes, each inside the one before; the reader enters the first, finds no
// `trak` there and stops.
test.each([
  ["AC-3 sound", film("AC-3"), "ac-3"],
  ["AAC sound", film("mp4a"), undefined],
  ["a last box without a size", film("alac").fill(0, 0, 4), "alac"],
  ["a box longer than the file", film("alac").subarray(0, -1), undefined],
  ["boxes nested without end", Buffer.alloc(800_000, Buffer.from("\0\0\0\0moov")), undefined],
])("an MP4 with %s", (_, bytes, codec) => expect(unsupportedAudioCodec(bytes)).toBe(codec));

/**
 * The second segment's length, 0x1e, is 30: two bytes for the length itself, six ahead of the TIFF
 * data and 22 of that data. Each `tiff` given must therefore be 22 bytes long. The short segment
 * in front has to be stepped over to reach it.
 */
const jpeg = (tiff: string) => hex(`ffd8 ffe1 0004 0000 ffe1 001e 457869660000 ${tiff} ffda`);
// The first two rows hold the same data in both byte orders, and only the orientation value
// becomes 1. In the third the offset 0xffff points far beyond the 22 bytes, so the picture has to
// come back as it was.
test.each([
  [
    "4d4d002a 00000008 0001 0112 0003 00000001 0006 0000",
    "4d4d002a 00000008 0001 0112 0003 00000001 0001 0000",
  ],
  [
    "49492a00 08000000 0100 1201 0300 01000000 0800 0000",
    "49492a00 08000000 0100 1201 0300 01000000 0100 0000",
  ],
  [
    "4d4d002a 0000ffff 0001 0112 0003 00000001 0006 0000",
    "4d4d002a 0000ffff 0001 0112 0003 00000001 0006 0000",
  ],
])("a JPEG's orientation is reset on a copy: %s", (given, shown) => {
  const bytes = jpeg(given);
  // The input is compared too, because the deck's part must keep its bytes: the resolver keeps its
  // results by that very array.
  expect([Buffer.from(normalizeJpegOrientation(bytes)), bytes]).toEqual([jpeg(shown), jpeg(given)]);
});

test("an SVG icon takes the theme's colours, also after the theme changes", async () => {
  const tab = await host.open();
  const { opened } = tab.session();
  // `fill-opacity` stands before `fill` to show that only the property with exactly that name is
  // rewritten. `Other` is no theme slot, so its rule stays red throughout.
  const rules = (fill: string) =>
    `.MsftOfcThm_Accent1_Fill_v2 {fill-opacity:1; fill:${fill};} .MsftOfcThm_Other_Fill {fill:red}`;
  opened.archive.entries.set("icon.svg", Buffer.from(rules("red")));
  // Each call makes a new resolver, but the kept results outlive it. As the icon's bytes do not
  // change between the calls, the second result is right only if the theme's colours are part of
  // the key.
  const shown = () => atob(makeMediaResolver(opened).media("icon.svg")?.split(",")[1] ?? "");
  expect(shown()).toBe(rules("#C43E1C"));
  await tab.ask("apply-theme", { name: "x", colors: { accent1: "#112233" }, fitWidthPx });
  expect(shown()).toBe(rules("#112233"));
});

test("a page that wishes so gets all slides of a heavy deck before their pictures, which come slide by slide", async () => {
  const deck = deckOf([picture(2), IMAGE_REL], [picture(2), IMAGE_REL]);
  // The film lies on no slide; its 9 MiB are there just to make the file heavy.
  deck.archive.entries.set("ppt/media/film.mp4", new Uint8Array(9 * 1024 ** 2));
  const tab = host.tab(host.file("heavy.pptx", await serializeDeck(deck)));
  const pictured = (scenes?: SlideRender[] | null) =>
    scenes?.map(scene => JSON.stringify(scene).includes("data:image"));
  const opened = await tab.ask("consume-pending-open", fitWidthPx, { picturesLater: true });
  // The first slide has its picture at once, the second does not, and `lacksPictures` tells the
  // page to ask for the rest.
  expect([opened?.lacksPictures, pictured(opened?.slides)]).toEqual([true, [true, false]]);
  const [, second] = opened?.slides ?? [];
  // The second slide's picture is already a node in the scene; only its data is left out.
  expect(nodesOf(second)).toHaveLength(1);
  expect(pictured(await tab.ask("get-some-slides", [second?.durableId ?? ""]))).toEqual([true]);
});

test("the first slide of a heavy deck comes alone, and what is asked meanwhile waits for the others", async () => {
  const deck = deckOf([picture(2), IMAGE_REL], [picture(2), IMAGE_REL]);
  deck.archive.entries.set("ppt/media/film.mp4", new Uint8Array(2 * 1024 ** 2));
  const heavy = await serializeDeck(deck);
  const wish = { firstSlideAlone: true, picturesLater: true };
  const tab = host.tab(host.file("heavy.pptx", heavy));
  const beginning = await tab.ask("consume-pending-open", fitWidthPx, wish);
  // The second slide is announced but still has no nodes, which tells this reply from the one
  // above, where just the picture data was missing.
  expect(beginning?.slides.map(({ nodes }) => nodes.length)).toEqual([1, 0]);
  expect(JSON.stringify(beginning?.slides[0])).toContain("data:image");
  // Both requests go out before either is answered. The deletion has to wait for the whole deck,
  // and the durable ids of the beginning must still hold in it.
  const [whole, deleted] = await Promise.all([
    tab.ask("consume-pending-open", fitWidthPx),
    tab.ask("delete-slide", 0),
  ]);
  const keys = (slides?: SlideRender[] | null) => slides?.map(({ durableId }) => durableId);
  expect(keys(whole?.slides)).toEqual(keys(beginning?.slides));
  expect(keys(deleted)).toEqual(keys(whole?.slides.slice(1)));

  // Damage behind the first slide: its deck is never edited.
  const damaged = Buffer.from(heavy);
  // Changes one byte a thousand bytes after the first mention of the film's name, which falls in
  // its data. What the first slide needs stays intact, so the beginning still opens.
  damaged[damaged.indexOf("film.mp4") + 1000] = 1;
  const other = host.tab(host.file("damaged.pptx", damaged));
  expect(await other.ask("consume-pending-open", fitWidthPx, wish)).toMatchObject({
    isBeginning: true,
  });
  // None of the three is awaited here, so the deletion and the saving are already waiting when
  // loading fails.
  const answers = [
    other.ask("consume-pending-open", fitWidthPx),
    other.ask("delete-slide", 0),
    other.ask("save"),
  ];
  await expect(answers[0]).rejects.toThrow(/"ppt\/media\/film.mp4" in the archive is damaged/);
  // Only the request to open rejects. The waiting edit gets null and saving reports that no file
  // is open, so neither hangs nor throws.
  expect(await Promise.all(answers.slice(1))).toEqual([null, { ok: false, error: "no file open" }]);
});

test("a TIFF shows as a PNG, and a damaged one as nothing", async () => {
  const { default: UTIF } = await import("utif2");
  const tiff = new Uint8Array(UTIF.encodeImage(new Uint8Array(8 * 2 * 4), 8, 2));
  const deck = deckOf([picture(2), IMAGE_REL]);
  // Twelve bytes are too few to decode. The failure has to end as a picture without data, not as a
  // scene that fails.
  deck.archive.entries.set(IMAGE_PATH, tiff.subarray(0, 12));
  const tab = await host.open(deck);
  expect(pictureOf(tab.slides[0])?.dataUrl).toBeUndefined();
  host.platform.dialogs.choices.push(host.file("scan.tif", tiff));
  const reply = await tab.ask("insert-image", 0, fitWidthPx);
  // The damaged picture is still node 0, so the inserted one is node 1.
  const inserted = nodesOf(reply && "slide" in reply ? reply.slide : null)[1];
  expect(inserted).toMatchObject({
    dataUrl: expect.stringMatching(/^data:image\/png;base64,iVBOR/),
  });
  // The slide is 1280 by 720 here and a picture may take up half of each side: 640 / 8 = 80 and
  // 360 / 2 = 180. The smaller scale gives 640 by 160, centred at (1280 - 640) / 2 = 320 and (720
  // - 160) / 2 = 280.
  expect(boxOf(inserted)).toEqual([320, 280, 640, 160]);
});

// The AVI holds a sound that can be played, so its warning comes from the kind of file and not
// from the sound. `/^$/` matches only when no dialog came up.
test.each([
  ["talk.mov", film("ac-3"), /\(ac-3\)/],
  ["talk.avi", film("mp4a"), /AVI/],
  ["talk.mp4", film("mp4a"), /^$/],
])(
  "the video %s is embedded, after a warning where it would not play",
  async (name, bytes, warning) => {
    const tab = await host.open();
    const { dialogs } = host.platform;
    let warned = "";
    dialogs.choices.push(host.file(name, bytes));
    // Runs only if a dialog is shown: it keeps the text and presses the first button, which goes
    // on with embedding.
    dialogs.presses.push(({ detail = "" }) => {
      warned = detail;
      return 0;
    });
    const made = await tab.ask("insert-media", 0, "video", fitWidthPx);
    expect([warned, pictureOf(made?.slide)?.name]).toEqual([expect.stringMatching(warning), name]);
    // A `.mov` is handed to the player as `video/mp4`.
    const mime = name.endsWith("avi") ? "x-msvideo" : "mp4";
    const dataUrl = `data:video/${mime};base64,${bytes.toString("base64")}`;
    expect(await tab.ask("media-data", 0, made?.sourceId ?? "")).toEqual({
      kind: "video",
      dataUrl,
    });
  },
);

test("a picture of the web fills its box in one step; a page in its place is refused", async () => {
  const tab = await host.open();
  const serve = (body: Uint8Array | string) =>
    vi.mocked(fetchRemoteSafely).mockResolvedValueOnce(new Response(Buffer.from(body)));
  const request = { ...somewhere, hPx: 200, url: "https://a.example/x" };
  serve("<html>");
  // The reply has status 200, so it is the bytes that give the page away: they are not those of a
  // picture.
  expect(await tab.ask("ai:insert-image-url", request)).toBeNull();
  serve(png);
  const made = await tab.ask("ai:insert-image-url", request);
  // The box is square. At full height a 4:3 picture shows 3/4 of its width, and the lost quarter
  // is shared by both sides: 0.125 each.
  expect(pictureOf(made?.slide)?.srcRect).toEqual({ l: 0.125, t: 0, r: 0.125, b: 0 });
  serve(solidColorPng(100, 200, [0, 0, 0]));
  const replaced = await tab.ask("ai:replace-picture-url", {
    ...request,
    sourceId: made?.sourceId ?? "",
  });
  // At 100 by 200 half of the height is lost in the same square, 0.25 at the top and at the
  // bottom.
  expect(pictureOf(replaced)?.srcRect).toEqual({ l: 0, t: 0.25, r: 0, b: 0.25 });
  // Inserting and cropping make one step, replacing and cropping another, and the refused page
  // leaves none.
  expect(tab.session().undoStack).toHaveLength(2);
});

const whole = [0, 0, 1000, 1000];
/**
 * For a 400 by 200 picture in a 1000 by 1000 box: scaled by 5 to fill the height it is 2000 wide,
 * so a quarter goes on each side.
 */
const filled = { l: 0.25, t: 0, r: 0.25, b: 0 };
const inFrame = (from: string, to: string) => picture(2).replace(from, to);
// Only the plain picture gets a smaller box: scaled by 2.5 it is 1000 by 500, centred at y 250.
// One that is cropped, shaped or in a picture placeholder keeps its box and is cropped to fill it.
test.each([
  ["within its frame", picture(2), undefined, [0, 250, 1000, 500]],
  ["cropped", inFrame("<a:stretch>", `<a:srcRect t="9000"/><a:stretch>`), filled, whole],
  ["round", inFrame(`"rect"`, `"ellipse"`), filled, whole],
  [
    "in its placeholder",
    inFrame("<p:nvPr/>", `<p:nvPr><p:ph type="pic"/></p:nvPr>`),
    filled,
    whole,
  ],
])("another picture keeps its proportions in one step: %s", async (_, xml, srcRect, box) => {
  const tab = await host.open(deckOf([xml, IMAGE_REL]));
  const shown = () => tab.session().opened.deck.slides[0]?.elements[0] as PictureElement;
  const base64 = Buffer.from(solidColorPng(400, 200, [0, 0, 0])).toString("base64");
  const request = { ...onFirst, sourceId: "e_2", base64, ext: "png", keepsProportions: true };
  await tab.ask("replace-picture-bytes", request);
  expect(shown().srcRect).toEqual(srcRect);
  expect(Object.values(shown().transform.offset)).toEqual(box);
  expect(tab.session().undoStack).toHaveLength(1);
});

test("a picture that is replaced again has the frame of the last one, also on a copy of its slide, until it is moved", async () => {
  let tab = await host.open(deckOf([picture(2), IMAGE_REL]));
  const boxOn = (slideIndex: number) => {
    const [shown] = tab.session().opened.deck.slides[slideIndex]?.elements ?? [];
    return Object.values(shown?.transform.offset ?? {});
  };
  const replaced = async (slideIndex: number, width: number, height: number) => {
    const base64 = Buffer.from(solidColorPng(width, height, [0, 0, 0])).toString("base64");
    const request = { ...onFirst, slideIndex, sourceId: "e_2", base64, ext: "png" };
    await tab.ask("replace-picture-bytes", { ...request, keepsProportions: true });
    return boxOn(slideIndex);
  };
  expect(await replaced(0, 200, 400)).toEqual([250, 0, 500, 1000]);
  await tab.ask("add-slide", { sourceIndex: 0, fitWidthPx });
  // Fitted into the 500 by 1000 box that the slide was copied with, this would be 500 by 250. The
  // full width shows that the copy knows the 1000 by 1000 frame as well.
  expect(await replaced(1, 400, 200)).toEqual([0, 250, 1000, 500]);
  await replaced(1, 200, 400);
  vi.mocked(fetchRemoteSafely).mockResolvedValueOnce(new Response(Buffer.from(png)));
  await tab.ask("ai:replace-picture-url", {
    slideIndex: 1,
    sourceId: "e_2",
    url: "https://a.example/x",
  });
  // Without `keepsProportions` the picture fills the remembered frame, not the narrow box that it
  // had just before.
  expect(boxOn(1)).toEqual([0, 0, 1000, 1000]);
  // 9525 EMU make one pixel. The size stays and only x changes, from 250 to 300, which is enough
  // to end the old frame.
  const [xPx = 0, yPx = 0, wPx = 0, hPx = 0] = [300, 0, 500, 1000].map(emu => emu / 9525);
  const place = { xPx, yPx, wPx, hPx, rotationDeg: 0 };
  await tab.ask("edit-transform", { ...onFirst, sourceId: "e_2", ...place });
  // The moved box is the frame now: 500 / 400 = 1.25 gives 500 by 250, centred in the height of
  // 1000 at y 375.
  expect(await replaced(0, 400, 200)).toEqual([300, 375, 500, 250]);
  // Another deck knows nothing of these frames, whatever its pictures are like.
  const copy = host.file("copy.pptx", await serializeDeck(tab.session().opened));
  tab = await host.open(copy);
  // Here the box 300, 375, 500, 250 from the file is all there is: 250 / 400 = 0.625 gives 125 by
  // 250, and x is 300 + 187.5, rounded to 488.
  expect(await replaced(0, 200, 400)).toEqual([488, 375, 125, 250]);
});

test("copied elements paste into another deck, each time further on, until another program copies", async () => {
  const [from, to] = [await host.open(), await host.open()];
  // No element has the id "x"; it is passed over and not counted.
  expect(
    await from.ask("copy-elements", { ...onFirst, sourceIds: [await addText(from, "a"), "x"] }),
  ).toBe(1);
  // What was copied has to outlive the page that it came from.
  from.page.close();
  expect(await to.ask("clipboard-external")).toEqual({ kind: "internal" });
  await to.ask("paste-elements", onFirst);
  expect(
    nodesOf((await to.ask("paste-elements", onFirst))?.slide).map(node => boxOf(node)[0]),
  ).toEqual([116, 132]);
  // Blank text counts as nothing to paste, and a picture goes before text that was copied with it.
  for (const [content, kind] of [
    [{ text: " " }, "none"],
    [{ text: "b" }, "text"],
    [{ png, text: "b" }, "image"],
  ] as const) {
    await host.platform.clipboard.write(content);
    expect([(await to.ask("clipboard-external")).kind, await to.ask("clipboard-probe")]).toEqual([
      kind,
      kind !== "none",
    ]);
  }
});

test("other programs get a picture of what only a slide can show, and none of an empty box", async () => {
  const filled = '<a:solidFill><a:srgbClr val="FF0000"/></a:solidFill>';
  const tab = await host.open(
    deckOf(shape(2, { text: "" }) + shape(3, { text: "", look: filled })),
  );
  const sourceIds = nodesOf(tab.slides[0]).map(node => node.sourceId);
  // Each shape gets a drawing of its own, so the result tells which one was used: only the second,
  // filled one.
  const drawings = Object.fromEntries(sourceIds.map((id, i) => [id, ["QQ==", "Qg=="][i] ?? ""]));
  await tab.ask("copy-elements", { ...onFirst, sourceIds, drawings });
  const html = `${Buffer.from((await host.platform.clipboard.readFormat("text/html")) ?? [])}`;
  expect(html.match(/base64,[^"]*/g)).toEqual(["base64,Qg=="]);
});

// The file's own bytes would show what the crop hides, so a cropped picture is given as its
// drawing. The PNG on the clipboard is the drawing in both cases.
test.each([
  ["as its file has it", "", /png;base64,AQ==/],
  ["as it is drawn when it is cropped", '<a:srcRect l="50000"/>', /png;base64,Qg==/],
])("other programs get a picture %s, and its drawing when it is alone", async (_, crop, src) => {
  const cropped = picture(2).replace("<a:stretch>", `${crop}<a:stretch>`);
  const tab = await host.open(deckOf([cropped, IMAGE_REL]));
  const sourceId = nodesOf(tab.slides[0])[0]?.sourceId ?? "";
  await tab.ask("copy-elements", {
    ...onFirst,
    sourceIds: [sourceId],
    drawings: { [sourceId]: "Qg==" },
  });
  const html = `${Buffer.from((await host.platform.clipboard.readFormat("text/html")) ?? [])}`;
  expect(html).toMatch(src);
  expect(Buffer.from((await host.platform.clipboard.readPng()) ?? []).toString()).toBe("B");
});

test("a slide that is cut takes its notes and comments along, as one step, and a copy has none", async () => {
  const [from, to] = [await host.open(), await host.open()];
  await from.ask("add-comment", { slideIndex: 0, text: "Hay" });
  const [comment] = await from.ask("get-comments", 0);
  // The text of the notes is what makes a copy a cut: with it the comments come along too, without
  // it neither does.
  for (const notes of ["Hỏi cả lớp", undefined]) {
    await from.ask("copy-slide", 0, undefined, notes);
    await to.ask("paste-slide", { afterIndex: 0, fitWidthPx });
    expect(await to.ask("get-notes", 1)).toBe(notes ?? "");
    expect(await to.ask("get-comments", 1)).toEqual(notes ? [comment] : []);
    // A single undo has to remove the slide with all it brought, which also readies the deck for
    // the second round.
    await to.ask("undo");
    expect(to.session().opened.deck.slides).toHaveLength(1);
  }
});

test("a new slide after one that was pasted in its own design has that design, with a layout made for it", async () => {
  const [from, to] = [await host.open(), await host.open()];
  await from.ask("apply-theme", { name: "Đêm", colors: { lt1: "#112233" }, fitWidthPx });
  await from.ask("copy-slide", 0);
  await to.ask("paste-slide", { afterIndex: 0, mode: "source", fitWidthPx });
  // The first new slide pushes the pasted one from index 1 to 2, so the order of these two
  // matters.
  for (const sourceIndex of [0, 2]) {
    const { layouts = [] } = (await to.ask("get-layouts", sourceIndex)) ?? {};
    const layoutPath = layouts.find(({ layoutType }) => layoutType === "obj")?.path ?? "";
    await to.ask("add-slide-with-layout", { sourceIndex, layoutPath, fitWidthPx });
  }
  const { archive, deck } = to.session().opened;
  const masters = deck.slides.map(({ path }) => archive.resolveSlideChain(path).masterPath);
  expect(masters).toEqual([masters[0], masters[0], masters[2], masters[2]]);
  // Without this the line above would also pass if all four slides had the same master.
  expect(masters[2]).not.toBe(masters[0]);
});

test("a pasted slide can be pasted again in another mode only while it is the newest step", async () => {
  const tab = await host.open(deckOf(shape(2)));
  // Fifty steps lie under the paste. After the repaste one undo must lead back to the note "49",
  // so the repaste takes the place of the paste and is no step on top of it.
  for (let i = 0; i < 50; i++) await tab.ask("set-notes", { ...onFirst, text: String(i) });
  const paste = () => tab.ask("paste-slide", { afterIndex: 0, fitWidthPx });
  // The slide's image is handed over with the copy; pasting as a picture depends on it.
  await tab.ask("copy-slide", 0, Buffer.from(png).toString("base64"));
  expect((await paste())?.index).toBe(1);
  await tab.ask("repaste-slide", { mode: "picture", fitWidthPx });
  expect(wordsShown(tab)).toEqual([["a", ""]]);
  await tab.ask("undo");
  expect([wordsShown(tab), await tab.ask("get-notes", 0)]).toEqual([[["a"]], "49"]);

  await paste();
  // Another edit on top means that the paste is no longer the newest step, so the repaste must
  // answer null and change nothing.
  await addText(tab, "b");
  expect([await tab.ask("repaste-slide", { mode: "source", fitWidthPx }), wordsShown(tab)]).toEqual(
    [null, [["a", "b"], ["a"]]],
  );

  await tab.ask("copy-slide", 0);
  await paste();
  expect(await tab.ask("repaste-slide", { mode: "picture", fitWidthPx })).toBeNull();
  // This copy came without an image. The paste had made three slides of two; the failed repaste
  // leaves two, and the page learns that from `deck-changed`, as the reply itself is null.
  expect((await tab.heard("deck-changed")).at(-1)?.slides).toHaveLength(2);
});

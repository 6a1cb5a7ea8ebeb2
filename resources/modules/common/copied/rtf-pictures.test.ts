// @vitest-environment jsdom
import { expect, test, vi } from "vitest";
import { readWords } from "./read-html.ts";
import { picturesInRtf } from "./rtf-pictures.ts";

// Runs before the imports below it in time, so a module that asks the global for the language
// while it loads finds it there.
vi.hoisted(() => Object.assign(globalThis, { tavri: { language: async () => "vi" } }));

/**
 * The name becomes the hex data, so decoding the bytes gives it back: "a" is written as 61. The
 * "ab" and "00ff" in the inner groups look like hex too, but stand in groups of their own and must
 * not be taken for the picture's data.
 */
const pict = (name: string, measures = "") =>
  `{\\pict{\\*\\picprop{\\sp{\\sn wzName}{\\sv ab}}}${measures}\\picw9\\pich9\\picwgoal1000\\pichgoal500\\pngblip{\\*\\blipuid 00ff}\r\n${Buffer.from(name).toString("hex")}}`;
/**
 * The second copy in `nonshppict` must be passed over, or each picture would be found twice.
 */
const inline = (name: string, measures?: string) =>
  `{{\\*\\shppict${pict(name, measures)}}{\\nonshppict{\\pict\\wmetafile8 ff}}}`;
/**
 * The properties stand before the picture and outside its group, so a crop gets to it only through
 * the measures that the groups of one `shp` share. The "old" picture in `shprslt` must not be
 * found.
 */
const floating = (name: string, ...properties: string[]) =>
  `{\\shp{\\*\\shpinst\\shpleft0 ${properties.join("")}{\\sp{\\sn pib}{\\sv ${pict(name)}}}}{\\shprslt{\\*\\do ${pict("old")}}}}`;
const property = (name: string, value: number) => `{\\sp{\\sn ${name}}{\\sv ${value}}}`;
const equation = `{\\mmath{\\*\\moMath{\\mr x}}}{\\mmathPict${pict("x")}}`;

// biome-ignore format: a table
test.each<[what: string, rtf: string, ...found: string[]]>([
  ["in their order", `{\\rtf1 C\\u226\\'e2u {\\b ${inline("a")}} \\{b\\} ${floating("b")}${pict("c")}}`, "a", "b", "c"],
  ["without those of equations and bullets", `{\\rtf1{\\*\\listpicture${inline("•")}}${equation}${inline("a")}}`, "a"],
  ["as they are cropped", inline("a", "\\piccropl250\\piccropr0\\piccropt-20\\piccropb100"), "a 0.25 0 0 0.2"],
  ["as their shape crops them", floating("a", property("cropFromTop", 16384)) + floating("b"), "a 0 0.25 0 0", "b"],
  ["behind bytes that are written as such", `{\\bin4 }}}}${inline("a")}`, "a"],
])("pictures are found %s", (_, rtf, ...found) => {
  // For the cropped case, left is 250 of the 1000 in picwgoal, so 0.25; top is -20 of 500, raised
  // to 0; bottom is 100 of 500, so 0.2. A shape counts in 65536ths: 16384 gives 0.25.
  const told = picturesInRtf(rtf).map(({ type, crop, bytes }) => {
    const { left, top, right, bottom } = crop();
    const cut = [left, top, right, bottom];
    expect(type).toBe("image/png");
    return [new TextDecoder().decode(bytes()), ...(cut.some(Boolean) ? cut : [])].join(" ");
  });
  expect(told).toEqual(found);
});

const image = '<img src="file:///C:/clip_image001.png">';
const written = `<!--[if gte msEquation 12]><m:oMath><m:r>x</m:r></m:oMath><![endif]--><![if !msEquation]>${image}<![endif]>`;

// The number of pictures found in the RTF has to fit the local images in the HTML; the one in
// `mmathPict` is not counted, so it cannot take the place of a real one.
test.each([
  ["one for each file", `<p>${image}${image}</p>`, inline("a") + inline("b"), true],
  ["beside the picture of an equation", `<p>${written}${image}</p>`, equation + inline("a"), true],
  ["too few", `<p>${image}${image}</p>`, inline("a"), false],
  ["for a picture on the web", '<img src="https://a.vn/x.png">', inline("a"), false],
])("a copy has pictures if its RTF has %s", (_, html, rtf, has) => {
  expect(readWords(html, rtf).hasPictures).toBe(has);
});

// The three braces behind `\bin3` would close groups if they were read as RTF. With -9 taken as it
// stands, the search would go back, meet the same word again and never end.
test.each([
  ["bytes as they are", "\\bin3 }}}"],
  ["no number of bytes", "\\bin"],
  ["a number below none", "\\bin-9"],
])("a text with %s is read to its end", (_, bytes) => {
  expect(picturesInRtf(`{\\rtf1 ${bytes}{\\pict\\pngblip 8950}}`)).toHaveLength(1);
});

// The groups pass the limit of 10,000, and then even the pictures found until there are dropped.
test("pictures within each other without an end are given up at once", () => {
  expect(picturesInRtf("{\\pict".repeat(50_000))).toEqual([]);
});

/** The pictures in a copy's RTF: the HTML beside it only names files, which no page may read. */
import { bytesOf } from "../../../../main/common/base64.ts";
import { lookup } from "../../../../main/common/values.ts";
import { isMetafileMime } from "../../../../main/metafile/formats.ts";
import { croppedPicture, type Picture, pictureOfFile } from "../office-picture.ts";

/** What is cut away at each side, as a share of the whole picture. */
export interface Crop {
  readonly left: number;
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
}

export interface RtfPicture {
  /** Empty for formats that nothing here draws. */
  readonly type: string;
  crop(): Crop;
  bytes(): Uint8Array<ArrayBuffer>;
}

const types = {
  pngblip: "image/png",
  jpegblip: "image/jpeg",
  emfblip: "image/x-emf",
  wmetafile: "image/x-wmf",
};

/** Second copies for older programs, and what stands elsewhere in the HTML or not at all. */
const BESIDE =
  /^(?:nonshppict|shprslt|mmathPict|fldinst|listpicture|background|footnote|annotation|shptxt)$/;

/** The numbers that are said of a picture, or of the shape that holds it. */
type Measures = Record<string, number>;

interface Found {
  type: string;
  /** Its longest text: around it are only blanks. */
  hex: string;
  readonly measures: Measures;
  readonly shape: Measures;
}

interface Group {
  isBeside: boolean;
  measures: Measures;
  /** Its first word. */
  word?: string;
  picture?: Found;
}

/** Pictures, and groups within each other: a text with more of them is damaged, and would fill the memory. */
const MOST = 10_000;

/** All that stand in the text, in their order. */
export function picturesInRtf(rtf: string): RtfPicture[] {
  const found: Found[] = [];
  const around: Group[] = [];
  let group: Group = { isBeside: false, measures: {} };
  let property = "";
  const token = /[{}]|\\([a-z]+)(-?\d+)? ?|\\[^a-z]|[^\\{}]+/gi;
  for (let match = token.exec(rtf); match; match = token.exec(rtf)) {
    const [text, word, number] = match;
    if (text === "{") {
      if (around.push(group) > MOST) return [];
      group = { isBeside: group.isBeside, measures: group.measures };
    } else if (text === "}") group = around.pop() ?? group;
    else if (word) {
      group.word ??= word;
      group.isBeside ||= BESIDE.test(word);
      if (word === "shp") group.measures = {};
      if (word === "pict" && !group.isBeside) {
        group.picture = { type: "", hex: "", measures: {}, shape: group.measures };
        group.measures = group.picture.measures;
        if (found.push(group.picture) > MOST) return [];
      }
      if (group.picture) {
        group.picture.type ||= lookup(types, word) ?? "";
        if (number) group.measures[word] = Number(number);
      }
      // So many bytes follow as they are. The search for the next word must never go back.
      if (word === "bin") token.lastIndex += Math.max(0, Number(number ?? 0));
    } else if (group.picture) {
      if (text.length > group.picture.hex.length) group.picture.hex = text;
    } else if (group.word === "sn") property = text;
    else if (group.word === "sv" && property.startsWith("cropFrom"))
      group.measures[property] = Number(text);
  }
  return found.map(({ type, hex, measures, shape }) => ({
    type,
    crop: () => cropOf({ ...shape, ...measures }),
    bytes: () => bytesOfHex(hex),
  }));
}

/** Dots for each pixel of the page, so that a print is sharp too. */
const PRINT_SCALE = 3;

/** Such a picture as its program shows it, in the size that the image in the HTML has. Fails for one that is damaged. */
export async function pictureOfRtf(
  { type, crop, bytes }: RtfPicture,
  image: HTMLImageElement,
): Promise<Picture> {
  const [width = 0, height = 0] = ["width", "height"].map(name => Number(image.getAttribute(name)));
  const whole = isMetafileMime(type)
    ? await drawn(bytes(), type, width, height)
    : await pictureOfFile(bytes(), type);
  const cut = crop();
  const isWhole = Object.values(cut).every(share => share === 0);
  const picture = isWhole ? whole : await croppedPicture(whole, cut);
  return width > 0 && height > 0 ? { ...picture, width, height } : picture;
}

async function drawn(
  bytes: Uint8Array,
  type: string,
  width: number,
  height: number,
): Promise<Picture> {
  const { shownMetafile } = await import("../../../../main/metafile/index.ts");
  const dots = [width || 800, height || 800].map(side => side * PRINT_SCALE) as [number, number];
  const [, png = ""] = (await shownMetafile(bytes, type, dots))?.split(",") ?? [];
  return pictureOfFile(bytesOf(png), "image/png");
}

function cropOf(measures: Measures): Crop {
  const share = (cut = 0, whole = 0, ofShape = 0) =>
    Math.max(0, cut ? cut / whole : ofShape / 0x10000);
  const { picwgoal, pichgoal, piccropl, piccropt, piccropr, piccropb } = measures;
  return {
    left: share(piccropl, picwgoal, measures.cropFromLeft),
    top: share(piccropt, pichgoal, measures.cropFromTop),
    right: share(piccropr, picwgoal, measures.cropFromRight),
    bottom: share(piccropb, pichgoal, measures.cropFromBottom),
  };
}

function bytesOfHex(hex: string): Uint8Array<ArrayBuffer> {
  const digits = hex.replace(/\s+/g, "");
  const bytes = new Uint8Array(digits.length >> 1);
  const valueAt = (at: number) => {
    const code = digits.charCodeAt(at);
    return (code & 15) + (code > 64 ? 9 : 0);
  };
  for (let i = 0; i < bytes.length; i++) bytes[i] = 16 * valueAt(2 * i) + valueAt(2 * i + 1);
  return bytes;
}

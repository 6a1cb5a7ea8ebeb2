import { base64Of } from "../../common/base64.ts";
import { pictureTypes } from "../../common/picture-types.ts";
import type { DocxRelationships } from "../model/index.ts";
import { childrenNamed } from "../xml/nodes.ts";
import { attributeIn, attributesIn } from "../xml/raw.ts";
import { lookup } from "../xml/values.ts";
import type { DocxPackage } from "./package.ts";
import { relPartPath, rootOf } from "./relationships.ts";

/** The pixels in which a picture is shown. */
export type Frame = readonly [width: number, height: number];

/** What draws the pictures that a page cannot show as they are. Its calls answer a PNG data URL or null, and never fail. */
export interface Rasteriser {
  isMetafileMime(mime: string): boolean;
  isTiffMime(mime: string): boolean;
  metafileToDataUrl(bytes: Uint8Array, mime: string, frame?: Frame): Promise<string | null>;
  tiffToPngDataUrl(bytes: Uint8Array): string | null;
}

export interface PictureOptions {
  /** Without one, EMF, WMF and TIFF pictures are missing. */
  readonly rasteriser?: Rasteriser;
  /** For a caller that shows no pictures: none is unpacked, and each is an empty data URL. */
  readonly emptyPictures?: boolean;
}

const IMAGE_MIME_BY_EXT: Readonly<Record<string, string>> = {
  ...pictureTypes("png", "jpg", "jpeg", "gif", "bmp", "webp", "svg", "tif", "tiff"),
  emf: "image/emf",
  wmf: "image/wmf",
  emz: "image/x-emz",
  wmz: "image/x-wmz",
};

const needsRasteriser = /^image\/(?:x-)?(?:[ew]m[fz]|tiff?)$/;

/** As Base64, a larger one would be longer than a text can be. */
const largestPicture = 383 * 2 ** 20;

/** The pictures of one package as data URLs, each loaded once. A picture that cannot be shown is nothing. */
export class Pictures {
  readonly #zip: DocxPackage;
  readonly #options: PictureOptions;
  readonly #loaded = new Map<string, string>();
  readonly #frames = new Map<string, Frame>();
  #contentTypes?: Promise<Map<string, string>>;

  constructor(zip: DocxPackage, options: PictureOptions) {
    this.#zip = zip;
    this.#options = options;
  }

  async ofPart(path: string | undefined): Promise<string | undefined> {
    if (path === undefined) return undefined;
    const url = this.#loaded.get(path) ?? (await this.#load(path));
    if (url) this.#loaded.set(path, url);
    return url;
  }

  /** The picture of a relationship; nothing for one outside the package. */
  loadImageByRel(rels: DocxRelationships, id: string | undefined): Promise<string | undefined> {
    return this.ofPart(relPartPath(rels, id));
  }

  /** The picture of a relationship, or the address of one outside the package, which is never fetched. */
  async loadOrLink(rels: DocxRelationships, id: string | undefined): Promise<string | undefined> {
    const { target = "", targetMode } = rels.get(id ?? "") ?? {};
    const outside = targetMode === "External" || /^https?:\/\//i.test(target);
    return outside ? target || undefined : this.loadImageByRel(rels, id);
  }

  loadFirstBlipImage(rels: DocxRelationships, xml: string): Promise<string | undefined> {
    return this.loadOrLink(
      rels,
      attributeIn(xml, "a:blip", "r:embed") ?? attributeIn(xml, "a:blip", "r:link"),
    );
  }

  /** Adds every picture that a text names to a map by relationship id, for the readers that cannot wait. */
  async addMediaForXml(
    rels: DocxRelationships,
    xml: string,
    media: Map<string, string>,
  ): Promise<void> {
    for (const id of pictureIdsIn(xml)) {
      const url = media.get(id) ?? (await this.loadOrLink(rels, id));
      if (url) media.set(id, url);
    }
  }

  /** Tells where the pictures that a text names are shown: a metafile is drawn no finer than its largest frame needs. */
  showIn(frame: Frame, rels: DocxRelationships, xml: string): void {
    for (const id of pictureIdsIn(xml)) {
      const path = relPartPath(rels, id) ?? "";
      const [width, height] = this.#frames.get(path) ?? [0, 0];
      if (frame[0] <= width && frame[1] <= height) continue;
      this.#frames.set(path, [Math.max(frame[0], width), Math.max(frame[1], height)]);
      this.#loaded.delete(path);
    }
  }

  async #load(path: string): Promise<string | undefined> {
    const { rasteriser, emptyPictures } = this.#options;
    const entry = this.#zip.entry(path);
    const mime = entry && entry.size <= largestPicture && (await this.#imageMimeOfPart(path));
    if (!entry || !mime) return undefined;
    if (rasteriser?.isMetafileMime(mime))
      return (
        (await rasteriser.metafileToDataUrl(await entry.read(), mime, this.#frames.get(path))) ??
        undefined
      );
    if (rasteriser?.isTiffMime(mime))
      return rasteriser.tiffToPngDataUrl(await entry.read()) ?? undefined;
    if (needsRasteriser.test(mime)) return undefined;
    return `data:${mime};base64,${emptyPictures ? "" : base64Of(await entry.read())}`;
  }

  async #imageMimeOfPart(path: string): Promise<string | undefined> {
    const extension = path.slice(path.lastIndexOf(".") + 1).toLowerCase();
    const known = lookup(IMAGE_MIME_BY_EXT, extension);
    if (known) return known;
    this.#contentTypes ??= readContentTypes(this.#zip);
    const types = await this.#contentTypes;
    const type = types.get(`/${path}`) ?? types.get(extension);
    // It becomes part of an address.
    return type && /^image\/[\w.+-]+$/.test(type) ? type : undefined;
  }
}

function pictureIdsIn(xml: string): Set<string> {
  return new Set([
    ...attributesIn(xml, "a:blip", "r:embed"),
    ...attributesIn(xml, "a:blip", "r:link"),
    ...attributesIn(xml, "v:imagedata", "r:id"),
  ]);
}

/** Content types by extension in lower case, and by the path of a part with a leading "/". */
async function readContentTypes(zip: DocxPackage): Promise<Map<string, string>> {
  const root = rootOf(await zip.text("[Content_Types].xml"), "Types");
  const types = new Map<string, string>();
  for (const { attributes } of childrenNamed(root, "Default", "Override")) {
    const key = attributes.PartName ?? attributes.Extension?.toLowerCase();
    if (key && attributes.ContentType) types.set(key, attributes.ContentType);
  }
  return types;
}

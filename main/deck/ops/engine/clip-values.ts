/** What clipboards and generated pages bring. It may come from a peer, so it is checked like any other field. */
import { z } from "zod";
import { tryParseXml } from "../../../common/xml/tree.ts";
import { SPTREE_ELEMENTS } from "../../reader/package/shape-tree.ts";
import type {
  ElementClipboardItem,
  KeptSlide,
  SlideClip,
  SlidePayload,
} from "../../writers/index.ts";
import { box, filledText, optional, partPath, slideSize, whole, xmlNamed } from "./values.ts";

const name = filledText;
const slideXml = z.string().refine(xml => tryParseXml(xml)?.name === "p:sld");

const elementXml = z
  .string()
  .refine(xml => /^<\w/.test(xml) && SPTREE_ELEMENTS.includes(tryParseXml(xml)?.name ?? ""));

const isSound = ([path, base64]: [string, string]) =>
  !/\.(xml|rels)$/i.test(path) || isWellFormed(Buffer.from(base64, "base64"));

/** Some programs write parts of their own in UTF-16; only those in UTF-8 are ever edited here. */
function isWellFormed(data: Buffer): boolean {
  return data[0] === 0xff || data[0] === 0xfe || tryParseXml(data.toString()) !== undefined;
}

const parts = z.record(partPath, z.string()).refine(all => Object.entries(all).every(isSound));
const contentTypes = z.record(z.string(), z.string().regex(/^[\w.+-]+\/[\w.+-]+$/));
/** Only looks: one that cannot be taken over is passed over. */
const tableStyles = optional(z.array(xmlNamed("a:tblStyle"))).catch(undefined);
const textStyle = optional(xmlNamed("a:lstStyle")).catch(undefined);
const someParts = { parts: optional(parts), contentTypes: optional(contentTypes), tableStyles };
/** Only a help in placing: one that makes no sense is passed over. */
const formerBox = optional(box).catch(undefined);
/** A copy without it counts as one from slides of the same size. */
const formerSize = optional(slideSize).catch(undefined);
const rel = { type: name, target: z.string(), external: optional(z.boolean()) };

export const elementClips: z.ZodType<ElementClipboardItem[]> = z
  .array(
    z.object({
      xml: elementXml,
      rels: z.array(z.object({ rid: name, ...rel })),
      box: formerBox,
      size: formerSize,
      ...someParts,
    }),
  )
  .min(1);

export const slideClip: z.ZodType<SlideClip> = z.object({
  slideXml,
  rels: z.array(z.object({ id: name, ...rel, layout: optional(z.boolean()) })),
  parts,
  contentTypes,
  tableStyles,
  boxes: optional(z.record(z.string(), formerBox)),
  layoutName: optional(z.string()),
  size: formerSize,
  comments: optional(
    z.array(z.object({ author: z.string(), text: z.string(), dt: optional(z.string()) })),
  ),
  chain: optional(
    z.object({
      layoutPath: partPath,
      masterPath: partPath,
      textStyle,
      parts,
      contentTypes,
    }),
  ),
});

/** Slides as they were. */
export const keptSlides: z.ZodType<KeptSlide[]> = z.array(
  z.object({
    path: partPath,
    slideXml,
    rels: z.array(
      z.object({
        id: name,
        ...rel,
        layout: optional(z.boolean()),
        isThere: optional(z.boolean()),
      }),
    ),
    notes: z.string(),
    number: whole(256, 2 ** 31 - 1),
    behind: optional(z.array(z.string())),
    parts,
    contentTypes,
    tableStyles,
  }),
);

export const slidePayload: z.ZodType<SlidePayload> = z.object({
  srcSlidePath: z.string(),
  slideXml,
  rels: z.array(
    z.object({ id: name, type: name, target: z.string(), targetMode: optional(z.string()) }),
  ),
  media: z.array(z.object({ path: z.string(), bytes: z.instanceof(Uint8Array) })),
  size: formerSize,
  ...someParts,
});

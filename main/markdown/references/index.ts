/** Finds the images and files that a Markdown text refers to, and puts other references in their places. */
import { findCodeRanges } from "./code-ranges.ts";
import { escapeAttributeValue, scanHtmlImages } from "./html-images.ts";
import {
  type ImageReference,
  scanMarkdownImageLinks,
  scanMarkdownLinks,
} from "./markdown-images.ts";
import { joined, rangeFinder } from "./text-range.ts";

export interface ImageReferenceScan {
  /** Ordered, and never overlapping. */
  readonly ranges: readonly ImageReference[];
  /** An image may have been missed or misread: whoever deletes files keeps them all. */
  readonly ambiguousHtml: boolean;
}

/** Every image reference of a text outside its code. Takes time in proportion to the text's length. */
export function scanImageReferences(text: string): ImageReferenceScan {
  if (!text.includes("![") && !/<img/i.test(text)) return { ranges: [], ambiguousHtml: false };
  const code = joined(findCodeRanges(text));
  const html = scanHtmlImages(text, code);
  const codeEnd = rangeFinder(code);
  const links = scanMarkdownImageLinks(text).filter(link => codeEnd(link.start) === undefined);

  const ranges: ImageReference[] = [];
  let ambiguousHtml = html.ambiguous;
  const found = [...links, ...html.references].sort((a, b) => a.start - b.start || a.end - b.end);
  for (const range of found) {
    if (range.start >= (ranges.at(-1)?.end ?? 0)) ranges.push(range);
    else ambiguousHtml = true;
  }
  return { ranges, ambiguousHtml };
}

/** What the images of a text refer to, in order, repetitions included. */
export function imageSourcesOf(text: string): string[] {
  return scanImageReferences(text).ranges.map(({ source }) => source);
}

/** All that a text leads to: by its images, and by links that may lead to one. */
export function linkedSourcesOf(text: string): string[] {
  return linksOf(text).map(({ source }) => source);
}

/** Ordered, and never overlapping. */
function linksOf(text: string): ImageReference[] {
  const images = scanImageReferences(text).ranges;
  if (!/\](?:\(|:)/.test(text)) return [...images];
  const codeEnd = rangeFinder(joined(findCodeRanges(text)));
  const links = scanMarkdownLinks(text).filter(({ start }) => codeEnd(start) === undefined);
  let reached = 0;
  // Of two at one place the first is the image.
  return [...images, ...links]
    .sort((a, b) => a.start - b.start)
    .filter(({ start, end }) => {
      const isFree = start >= reached;
      if (isFree) reached = end;
      return isFree;
    });
}

/** A part of a text and what is to stand in its place. */
export interface LinkRewrite {
  readonly start: number;
  readonly end: number;
  readonly value: string;
}

/** The changes that give every reference to a source of the mapping its new value, in order. */
export function linkRewrites(text: string, mapping: ReadonlyMap<string, string>): LinkRewrite[] {
  if (!mapping.size) return [];
  return linksOf(text).flatMap(range => {
    const replacement = mapping.get(range.source);
    if (replacement === undefined) return [];
    const { start, end } = range;
    const value =
      "htmlQuote" in range ? escapeAttributeValue(replacement, range.htmlQuote) : replacement;
    return [{ start, end, value }];
  });
}

/** The text with every reference to a source of the mapping replaced. */
export function rewriteLinks(text: string, mapping: ReadonlyMap<string, string>): string {
  const pieces: string[] = [];
  let copied = 0;
  for (const { start, end, value } of linkRewrites(text, mapping)) {
    pieces.push(text.slice(copied, start), value);
    copied = end;
  }
  return pieces.join("") + text.slice(copied);
}

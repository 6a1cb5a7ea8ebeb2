import type { ElementContent, Properties, RootContent } from "hast";
import { toHast } from "mdast-util-to-hast";
import { isFileLink } from "../../../../main/common/allowed-url.ts";
import { parseMarkdown } from "../parse.ts";
import { piecesOf } from "../raw-html.ts";
import { webAddress } from "../web-address.ts";
import { escaped } from "./escape.ts";

/** One heading, paragraph, list or table of a text. */
export interface Block {
  readonly html: string;
  /** Where it begins in the text. */
  readonly start: number;
}

export interface Surroundings {
  /** The address of the document's folder; undefined before the first save. */
  readonly folder?: string | undefined;
  /** Where the pictures of the web are found that may be shown, by their addresses. Others are links. */
  readonly webPictures: ReadonlyMap<string, string>;
  readonly footnotes: string;
  /** What the button says that shows a picture of the web. */
  readonly showPicture: string;
}

/** A Markdown text as HTML, block by block. Nothing of it can run a script or lead the page away. */
export function blocksOf(text: string, around: Surroundings): Block[] {
  try {
    return readBlocks(text, around);
  } catch {
    // Thousands of quotes or lists in each other are more than the reader takes.
    return [{ html: `<pre>${escaped(text)}</pre>`, start: 0 }];
  }
}

function readBlocks(text: string, around: Surroundings): Block[] {
  const tree = toHast(parseMarkdown(text), {
    allowDangerousHtml: true,
    footnoteLabel: around.footnotes,
  });
  const nodes = "children" in tree ? tree.children : [tree];
  return nodes.flatMap(node => {
    const html = htmlOf(node, around);
    return html.trim() ? [{ html, start: node.position?.start.offset ?? text.length }] : [];
  });
}

const empty = new Set(["br", "hr", "img", "input"]);

function htmlOf(
  node: RootContent | ElementContent,
  around: Surroundings,
  isInLink = false,
): string {
  if (node.type === "text") return breakable(node.value);
  if (node.type === "raw") return rawHtml(node.value, around, isInLink);
  if (node.type !== "element") return "";
  const { src, alt } = node.properties;
  const address = webAddress(String(src));
  if (address && !around.webPictures.has(address)) {
    return linkToPicture(address, String(alt || src), around, isInLink);
  }
  const attributes = attributesOf(node.properties, around);
  if (empty.has(node.tagName)) return `<${node.tagName}${attributes}>`;
  const isLink = isInLink || node.tagName === "a";
  const content = node.children.map(child => htmlOf(child, around, isLink)).join("");
  return `<${node.tagName}${attributes}>${content}</${node.tagName}>`;
}

/** A long address in a table would push the next columns off the paper. */
function breakable(text: string): string {
  const parts = text.replace(/\S{24,}/g, word => word.replace(/.{12}(?![\p{M}\u200d])/gu, "$&\0"));
  return escaped(parts).replaceAll("\0", "<wbr>");
}

const kept = ["alt", "title", "align", "start", "id", "type"] as const;
const flags = ["checked", "disabled"] as const;

function attributesOf(properties: Properties, around: Surroundings): string {
  const { className, href, src } = properties;
  const values: Record<string, unknown> = {
    ...Object.fromEntries(kept.map(name => [name, properties[name]])),
    class: Array.isArray(className) ? className.join(" ") : undefined,
    href: /^(https?:|mailto:|#)/i.test(String(href)) ? href : undefined,
    // The page itself must not follow it.
    "data-href": isFileLink(String(href)) ? href : undefined,
    src: typeof src === "string" ? pictureAddress(src, around) : undefined,
    "aria-label": properties.type === "checkbox" ? (properties.checked ? "[x]" : "[ ]") : undefined,
  };
  const texts = Object.entries(values)
    .filter(([, value]) => value !== undefined)
    .map(([name, value]) => ` ${name}="${escaped(String(value))}"`);
  return [...texts, ...flags.filter(name => properties[name]).map(name => ` ${name}`)].join("");
}

/** Pictures beside the document come through a scheme of their own. */
function pictureAddress(source: string, around: Surroundings): string | undefined {
  const { folder, webPictures } = around;
  const address = webAddress(source);
  if (address) return webPictures.get(address);
  if (/^data:image\//i.test(source)) return source;
  if (folder === undefined || /^([a-z][a-z0-9+.-]*:|[/\\?#])/i.test(source)) return undefined;
  return `md-asset://${folder}/${source.replaceAll("\\", "/")}`;
}

/** A link in a link would end it. */
function linkToPicture(
  address: string,
  words: string,
  { showPicture }: Surroundings,
  isInLink: boolean,
): string {
  const text = escaped(words);
  const link = isInLink ? text : `<a href="${escaped(address)}">${text}</a>`;
  return `${link} <button type="button" class="button button-small" data-picture="${escaped(address)}">${escaped(showPicture)}</button>`;
}

function rawHtml(raw: string, around: Surroundings, isInLink: boolean): string {
  return piecesOf(raw)
    .map(piece => {
      if ("words" in piece) return escaped(piece.words);
      if ("tag" in piece) return `<${piece.tag}>`;
      const address = pictureAddress(piece.picture, around);
      const onWeb = address ? undefined : webAddress(piece.picture);
      if (onWeb) return linkToPicture(onWeb, piece.picture, around, isInLink);
      const width = piece.width ? ` width="${piece.width}"` : "";
      return address ? `<img src="${escaped(address)}"${width} alt="">` : "";
    })
    .join("");
}

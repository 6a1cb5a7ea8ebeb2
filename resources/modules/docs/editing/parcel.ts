/**
 * A slice on its way to another document: it carries what its own file says of it elsewhere. Whoever unpacks one cannot
 * know where it comes from, so nothing in it is taken as it is.
 */
import { Fragment, type Mark, type Node, Slice } from "prosemirror-model";
import { mayBeCopied } from "../../../../main/common/allowed-url.ts";
import { vietnameseText } from "../../../../main/common/fonts/vietnamese-fonts.ts";
import {
  childXml,
  childXmls,
  contentOf,
  editElements,
  nameOf,
  ownAttribute,
  removeChildren,
  withAttributes,
  xmlElement,
} from "../../../../main/common/xml/patch.ts";
import { attributesIn } from "../../../../main/docx/xml/raw.ts";
import { cleanXml } from "../model/foreign-xml.ts";
import { type ListXml, listXml } from "../model/lists.ts";
import { changed } from "../model/properties.ts";
import {
  type Brought,
  hasOwnMark,
  inlineOf,
  linkOf,
  marks,
  newId,
  nodes,
  pathOf,
  rPrOf,
  schema,
  type Wrapper,
} from "../model/schema.ts";
import type { Source } from "../model/source.ts";
import { withLooks } from "../model/table-look.ts";
import type { Looks } from "../showing/looks.ts";
import { listChanges } from "./format.ts";
import { linkWrapper, pageBreakNode } from "./insert.ts";
import { OwnLook } from "./own-look.ts";

/** By the relationship that leads to each, as data URLs. */
export type PictureUrls = ReadonlyMap<string, string>;

/** The relationships of the pictures that some XML shows. */
export const pictureIdsIn = (xml: string): string[] => [
  ...attributesIn(xml, "a:blip", "r:embed"),
  ...attributesIn(xml, "v:imagedata", "r:id"),
];

/** Of the document that this page shows. Other documents number their lists alike, and mean others. */
const HERE = newId();

/** `pPr` are the properties of the paragraph around a slice without one. */
export function packed(slice: Slice, pPr: string, looks: Looks, pictures: PictureUrls): string {
  const { source } = looks;
  const own = new OwnLook(looks);
  const lists: Record<string, ListXml> = {};
  // Only noted for whoever unpacks this, because the fields themselves arrive as text.
  let hasFields = false;

  // Replaces the marks of a node by a link, if it has one, and a run with its full look. `around`
  // is the paragraph's pPr, whose style counts for the run too.
  function inline(node: Node, around: string): Node[] {
    // Has to come before markers are dropped, as a marker can be what tells of a field.
    hasFields ||=
      Boolean(node.attrs.field?.id) ||
      pathOf(node.marks).some(({ open }) => open.startsWith("<w:fldSimple"));
    if (node.type === nodes.marker) return [];
    const link = linkOf(node.marks);
    const set = [
      ...(link ? [marks.within.create({ path: [link] })] : []),
      marks.run.create({ rPr: own.run(around, rPrOf(node.marks)) }),
    ];
    if (node.isText) return [schema.text(shownWords(node, around), set)];
    if (node.type !== nodes.object) return [node.mark(set)];
    const { attrs } = node;
    return [nodes.object.create({ ...attrs, brings: broughtBy(attrs) }, null, set)];
  }

  // The letters must change together with the font that `OwnLook.run` writes: ".VnTime" with
  // "NguyÔn" becomes a font of today with "Nguyễn". One without the other would be unreadable.
  const shownWords = ({ text = "", marks }: Node, around: string) =>
    vietnameseText(text, looks.letterFont(around, rPrOf(marks), text));

  // Collects what an object refers to by id, since the id means nothing elsewhere. What it already
  // carries from an earlier paste goes before a look into this source.
  function broughtBy({ xml, brings }: Node["attrs"]): Brought {
    const [, kind, id] =
      /^<w:(comment|footnote|endnote)Reference [^>]*?w:id="([^"]*)/.exec(xml) ?? [];
    const known = kind === "comment" && source.comments.find(comment => comment.id === id);
    if (brings) return brings;
    if (known)
      return { comment: { text: known.text, author: known.author, date: known.date ?? "" } };
    if (kind) return { note: source.notes.get(`${kind}:${id}`) };
    // A picture without a URL is sent as an empty string, which `objectOf` passes over.
    return {
      pictures: Object.fromEntries(pictureIdsIn(xml).map(one => [one, pictures.get(one) ?? ""])),
    };
  }

  function block(node: Node): Node {
    const { attrs } = node;
    if (node.isTextblock) {
      // `own.paragraph` leaves out the numbering, so `listChanges` puts it back with the old
      // number, which is the key into `lists` when unpacking. A list that came by pasting is on
      // the paragraph and is taken from there first.
      const { list } = looks.paragraph(attrs.pPr);
      if (list) lists[list.numId] ??= attrs.list ?? listOf(list.numId, source);
      return nodes.paragraph.create(
        {
          pPr: changed(
            "w:pPr",
            own.paragraph(attrs.pPr),
            list ? listChanges(list.numId, list.ilvl) : {},
          ),
        },
        node.children.flatMap(child => inline(child, attrs.pPr)),
      );
    }
    if (node.isLeaf) return node;
    // Of a table, only its properties are rewritten. The rest of `open` stays, and rows and cells
    // keep theirs whole.
    const open =
      node.type === nodes.table
        ? attrs.open.replace(/<w:tblPr>.*<\/w:tblPr>/s, (tblPr: string) => own.table(tblPr))
        : attrs.open;
    return node.type.create({ open }, node.children.map(block));
  }

  const { content, openStart, openEnd } = slice;
  // Blocks are mapped one to one, so the depths at which the slice is open still fit.
  const children = content.content.flatMap(node =>
    node.isInline ? inline(node, pPr) : block(node),
  );
  return JSON.stringify({
    slice: new Slice(Fragment.from(children), openStart, openEnd),
    lists,
    from: HERE,
    hasFields,
  });
}

/**
 * Goes from the number to its w:num and on to the w:abstractNum which that names, as from 7 to 3.
 * If either is not in the file, `listXml` makes the list from the number alone.
 */
export function listOf(numId: string, { numberingXml }: Source): ListXml {
  const found = (name: string, id: string | undefined) =>
    childXmls(numberingXml, name).find(xml => ownAttribute(xml, `${name}Id`) === id);
  const num = found("w:num", numId);
  const abstract = found("w:abstractNum", ownAttribute(childXml(num, "w:abstractNumId"), "w:val"));
  return num && abstract ? { num, abstract } : listXml(numId);
}

/** The data URLs of pictures that a file can take. */
export const PICTURE = /^data:image\/(?:png|jpeg|gif|emf|wmf);base64,[\w+/=]+$/;
/**
 * The outermost elements that an object may have. w:object is not among them, because
 * `pictureOfObject` has turned it into w:pict before this is tested.
 */
const OBJECTS = /^(?:w:(?:drawing|pict|ruby)|mc:AlternateContent|m:oMath(?:Para)?)$/;

export interface Unpacked {
  readonly slice: Slice;
  /** So many of its objects cannot be in this document. */
  readonly lost: number;
  /** Its fields have become text. */
  readonly hasFields?: boolean;
  /** Objects of other programs have become pictures. */
  readonly hasObjects?: boolean;
}

/** What a packed slice becomes in this document. Fails for what is none. */
export function unpacked(
  json: string,
  { context }: Source,
  mayLead: (href: string) => boolean = mayBeCopied,
): Unpacked {
  const parcel = JSON.parse(json);
  const { content, openStart, openEnd } = Slice.fromJSON(schema, parcel.slice);
  // A refused list is kept as undefined, so that `has` finds it and it is not tried again for each
  // item.
  const lists = new Map<string, ListXml | undefined>();
  const links = new Map<string, Wrapper>();
  let lost = 0;
  let hasObjects = false;

  // Takes two things from the marks that arrive, the address and the run properties, and builds
  // new marks from them. If `mayLead` refuses the address, the words stay without a link.
  function setOf(node: Node): Mark[] {
    const { href = "" } = linkOf(node.marks) ?? {};
    if (mayLead(href) && !links.has(href)) links.set(href, linkWrapper(href));
    const link = links.get(href);
    const rPr = cleanXml(rPrOf(node.marks), /^w:rPr$/) ?? "";
    const run = marks.run.create({ rPr, ofObject: node.type === nodes.object });
    return [...(link ? [marks.within.create({ path: [link] })] : []), run];
  }

  function inline(node: Node): Node[] {
    const set = setOf(node);
    const text = String(node.text ?? node.attrs.text ?? "");
    if (node.isText) return inlineOf(text, set);
    if (node.type === nodes.sign) {
      if (text === "\f") return [pageBreakNode().mark(set)];
      const xml = cleanXml(node.attrs.xml, /^w:(?:t|tab|ptab|br|cr|sym|noBreakHyphen|softHyphen)$/);
      // A sign whose XML is refused still leaves its text.
      return xml ? [nodes.sign.create({ xml, text }, null, set)] : inlineOf(text, set);
    }
    // Words that were deleted, and are only kept for who reviews them, are none of the text.
    if (/^<w:(?:del|moveFrom)\b/.test(node.attrs.xml)) return [];
    const object = node.type === nodes.object && objectOf(node.attrs);
    // Whatever is neither text, sign nor deleted words must become an object here, or it counts as
    // lost.
    if (!object) lost++;
    return object ? [object.mark(set)] : [];
  }

  function objectOf({ xml, text, brings }: Node["attrs"]): Node | undefined {
    const { comment, note, pictures = {} }: Brought = brings ?? {};
    const kind = /^<w:(comment|footnote|endnote)Reference\s/.exec(xml)?.[1];
    const content = note && cleanXml(note, /^w:(?:foot|end)note$/);
    if (kind) {
      const said = comment && {
        text: String(comment.text),
        author: String(comment.author),
        date: String(comment.date),
      };
      const own: Brought | undefined =
        kind === "comment" ? said && { comment: said } : content ? { note: content } : undefined;
      // The reference is written anew. From the old one come its kind and whether it has its own
      // mark, while the id is new so that it cannot meet one that this document uses.
      const reference = xmlElement(`w:${kind}Reference`, {
        "w:customMarkFollows": hasOwnMark(xml) ? 1 : undefined,
        "w:id": newId(),
      });
      // A comment or note that did not come along, or a note that was refused, makes the reference
      // pointless, and it is counted as lost.
      return own && nodes.object.create({ xml: reference, brings: own });
    }
    // Leads from the old relationship ids to new ones, for `cleanXml` to put in their place. A URL
    // that is no picture gets no entry.
    const ids = new Map<string, string>();
    const brought: Record<string, string> = {};
    for (const [old, url] of Object.entries(pictures)) {
      if (!PICTURE.test(url)) continue;
      const id = `rId${newId()}`;
      ids.set(old, id);
      brought[id] = url;
    }
    const cleaned = cleanXml(pictureOfObject(String(xml)), OBJECTS, ids);
    // Asks the XML as it came, before its wrapper was changed. An object that was refused has
    // become no picture and does not count.
    hasObjects ||= cleaned !== undefined && /<(?:o:OLEObject|w:control)\b/.test(xml);
    return cleaned === undefined
      ? undefined
      : nodes.object.create({
          xml: cleaned,
          text: String(text),
          bare: cleaned.startsWith("<m:"),
          brings: ids.size > 0 ? { pictures: brought } : null,
        });
  }

  // The old list number is swapped for the one from `ownList`, on the same level. Without a usable
  // list the numbering is taken off, since the old number could mean another list here.
  function paragraph(node: Node): Node {
    const pPr = cleanXml(node.attrs.pPr, /^w:pPr$/) ?? "";
    const numPr = childXml(pPr, "w:numPr");
    const numId = ownAttribute(childXml(numPr, "w:numId"), "w:val") ?? "";
    if (numId && !lists.has(numId)) lists.set(numId, ownList(parcel.lists?.[numId], parcel.from));
    const list = lists.get(numId);
    const level = Number(ownAttribute(childXml(numPr, "w:ilvl"), "w:val")) || 0;
    const changes = list
      ? listChanges(ownAttribute(list.num, "w:numId") ?? "", level)
      : { "w:numPr": null };
    return nodes.paragraph.create(
      { pPr: changed("w:pPr", pPr, changes), list: list ?? null },
      node.children.flatMap(inline),
    );
  }

  function block(node: Node): Node[] {
    if (node.isTextblock) return [paragraph(node)];
    // An object that stood as a block of its own gets a paragraph around it.
    if (node.type === nodes.kept) {
      const equation = objectOf(node.attrs);
      if (!equation) lost++;
      return equation ? [nodes.paragraph.create(null, equation)] : [];
    }
    const name = { table: "w:tbl", row: "w:tr", cell: "w:tc" }[node.type.name];
    // Other containers, such as sections, dissolve into their blocks.
    if (!name) return node.children.flatMap(block);
    // `open` is a start without its end, like "<w:tc><w:tcPr/>", so the end tag is added to make
    // it one whole element. Of its children, those named like w:tblPr, w:trPr, w:tcPr or w:tblGrid
    // are kept, behind a start tag without attributes.
    const head = childXmls(cleanXml(`${node.attrs.open}</${name}>`, new RegExp(`^${name}$`)) ?? "");
    const own = node.type.create(
      { open: `<${name}>${head.filter(xml => /Pr$|Grid$/.test(nameOf(xml))).join("")}` },
      node.children.flatMap(block),
    );
    return [name === "w:tbl" ? withLooks(own, context) : own];
  }

  // The first child decides for all. An empty slice has none and gives an empty fragment.
  const isInline = content.firstChild?.isInline;
  const own = Fragment.from(content.content.flatMap(isInline ? inline : block));
  // `create` does not hold content against the schema. `check` does and throws, so a slice of the
  // wrong shape fails here and not later in the document.
  for (const node of own.content) node.check();
  return {
    slice: new Slice(own, openStart, openEnd),
    lost,
    hasFields: parcel.hasFields === true,
    hasObjects,
  };
}

/** Of another program's object comes its picture, which as a drawing of its own would have a frame. */
function pictureOfObject(xml: string): string {
  if (!xml.startsWith("<w:object")) return xml;
  const content = editElements(contentOf(xml), "v:shape", shape =>
    withAttributes(shape, { stroked: "f" }),
  );
  return xmlElement("w:pict", {}, content);
}

/** The same list of a document always gets the same number, so that what is pasted piece by piece is counted through. */
export function ownList(list: ListXml | undefined, from: unknown): ListXml | undefined {
  const abstract = cleanXml(list?.abstract, /^w:abstractNum$/);
  const num = cleanXml(list?.num, /^w:num$/);
  if (!abstract || !num) return undefined;
  // Only the levels and their type are kept, without the links to a paragraph style or a picture
  // bullet, which are in the other file.
  const levels = childXmls(abstract, ["w:multiLevelType", "w:lvl"])
    .map(level => removeChildren(level, ["w:pStyle", "w:lvlPicBulletId"]))
    .join("");
  const overrides = childXmls(num, "w:lvlOverride").join("");
  const isBullet = /<w:numFmt w:val="bullet"/.test(levels.slice(0, levels.indexOf("</w:lvl>")));
  // Lists that begin anew at some item still share their count.
  const [shared, own] = [abstract, abstract + num].map(text => {
    // The remainder keeps each sum below 900,000,000, so the numbers lie between 200,000,000 and
    // 1,999,999,999 and fit into 32 bits with a sign. Bullets are odd and other lists even. If
    // `from` and the text together were "ab", the sum would be 97 * 31 + 98 = 3105 and the number
    // 200,006,210.
    let sum = 0;
    for (const sign of from + text) sum = (sum * 31 + (sign.codePointAt(0) ?? 0)) % 900_000_000;
    return (100_000_000 + sum) * 2 + (isBullet ? 1 : 0);
  });
  // `shared` depends on the abstract list alone and `own` on the w:num as well, so two numbers of
  // one abstract list stay two lists that refer to the same one.
  return {
    abstract: xmlElement("w:abstractNum", { "w:abstractNumId": shared }, levels),
    num: xmlElement(
      "w:num",
      { "w:numId": own },
      `<w:abstractNumId w:val="${shared}"/>${overrides}`,
    ),
  };
}

/** The parts of a Word file that are alike in every document. */
import { usualBullet } from "../../common/lists/labels.ts";
import { escapeXmlAttribute } from "../../common/xml/tags.ts";
import { namespaces as known } from "../package/namespaces.ts";

export const xmlHead = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n';

/** The attributes that declare some prefixes. */
export const declared = (...prefixes: (keyof typeof known)[]) =>
  prefixes.map(prefix => `xmlns:${prefix}="${known[prefix]}"`).join(" ");

const namespaces = declared("w", "r");

const office = "http://schemas.openxmlformats.org";
/**
 * The type of a relation is completed from this: "image" gives an address ending in
 * `/relationships/image`.
 */
const relationTypes = `${office}/officeDocument/2006/relationships`;

export interface Relation {
  readonly id: string;
  readonly type: "image" | "hyperlink" | "styles" | "numbering" | "footnotes";
  readonly target: string;
}

/**
 * Ids and targets are put in as they are, so the caller must pass text that already fits an XML
 * attribute. A hyperlink is marked external because its target is an address and not a part of the
 * package.
 */
export function relationsXml(relations: readonly Relation[]): string {
  const entries = relations.map(({ id, type, target }) => {
    const outside = type === "hyperlink" ? ' TargetMode="External"' : "";
    return `<Relationship Id="${id}" Type="${relationTypes}/${type}" Target="${target}"${outside}/>`;
  });
  return `${xmlHead}<Relationships xmlns="${office}/package/2006/relationships">${entries.join("")}</Relationships>`;
}

/**
 * A reader starts from this relation to find the main part, so the target must match the name
 * under which the document is zipped.
 */
export const packageRelations = `${xmlHead}<Relationships xmlns="${office}/package/2006/relationships"><Relationship Id="rId1" Type="${relationTypes}/officeDocument" Target="word/document.xml"/></Relationships>`;

export const mainType = "application/vnd.openxmlformats-officedocument.wordprocessingml";
/**
 * An extension gives the type unless an override names the part. The parts of Word need overrides
 * because plain "xml" says nothing of their role. A picture's format becomes its file extension,
 * so a further format needs a default here as well.
 */
export const contentTypes = `${xmlHead}<Types xmlns="${office}/package/2006/content-types">
<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>
<Default Extension="xml" ContentType="application/xml"/>
<Default Extension="png" ContentType="image/png"/>
<Default Extension="jpeg" ContentType="image/jpeg"/>
<Default Extension="gif" ContentType="image/gif"/>
<Override PartName="/word/document.xml" ContentType="${mainType}.document.main+xml"/>
<Override PartName="/word/styles.xml" ContentType="${mainType}.styles+xml"/>
<Override PartName="/word/numbering.xml" ContentType="${mainType}.numbering+xml"/>
<Override PartName="/word/footnotes.xml" ContentType="${mainType}.footnotes+xml"/>
</Types>`;

/**
 * `paragraph` and `run` are the bare content of `w:pPr` and `w:rPr`, whose elements have a fixed
 * order in the schema. Without a `kind` it is a paragraph style.
 */
interface Style {
  readonly id: string;
  readonly name: string;
  readonly paragraph?: string;
  readonly run?: string;
  readonly kind?: "paragraph" | "character";
}

/**
 * Outline levels count from 0, headings from 1. `heading(1, 36)` is 18 points high, has 320 twips
 * (16 points) above it and outline level 0; from level 3 on the space above is 240 twips.
 */
const heading = (level: number, halfPoints: number): Style => ({
  id: `Heading${level}`,
  name: `heading ${level}`,
  paragraph: `<w:keepNext/><w:spacing w:before="${level < 3 ? 320 : 240}" w:after="100"/><w:outlineLvl w:val="${level - 1}"/>`,
  run: `<w:b/><w:sz w:val="${halfPoints}"/>`,
});

const codeFont = '<w:rFonts w:ascii="Consolas" w:hAnsi="Consolas" w:cs="Consolas"/>';
/**
 * Text refers to a style by its `id`, so a changed id leaves such text without its style. The six
 * sizes are half points for headings 1 to 6: 36 is 18 points, 22 is 11.
 */
const styles: readonly Style[] = [
  ...[36, 30, 26, 24, 22, 22].map((size, index) => heading(index + 1, size)),
  {
    id: "Quote",
    name: "Quote",
    paragraph:
      '<w:pBdr><w:left w:val="single" w:sz="18" w:space="10" w:color="C9CED6"/></w:pBdr><w:ind w:left="360"/>',
    run: '<w:color w:val="4B5563"/>',
  },
  {
    id: "Code",
    name: "Code",
    paragraph:
      '<w:shd w:val="clear" w:color="auto" w:fill="F3F4F6"/><w:spacing w:line="264" w:lineRule="auto"/>',
    run: `${codeFont}<w:sz w:val="19"/>`,
  },
  { id: "ListItem", name: "List Paragraph", paragraph: '<w:spacing w:after="60"/>' },
  { id: "TableText", name: "Table Text", paragraph: '<w:spacing w:before="40" w:after="40"/>' },
  { id: "FootnoteText", name: "footnote text", run: '<w:sz w:val="18"/>' },
  {
    id: "Hyperlink",
    name: "Hyperlink",
    kind: "character",
    run: '<w:color w:val="0062CC"/><w:u w:val="single"/>',
  },
  { id: "CodeText", name: "Code Text", kind: "character", run: `${codeFont}<w:sz w:val="20"/>` },
  {
    id: "FootnoteReference",
    name: "footnote reference",
    kind: "character",
    run: '<w:vertAlign w:val="superscript"/>',
  },
];

/**
 * The defaults are 11 points, 7 points after a paragraph and 1.15 lines (276 / 240). Only
 * paragraph styles are based on Normal, because a character style cannot inherit from a paragraph
 * style. The schema wants `w:pPr` before `w:rPr`.
 */
export const stylesXml = `${xmlHead}<w:styles ${namespaces}>
<w:docDefaults><w:rPrDefault><w:rPr><w:rFonts w:ascii="Calibri" w:hAnsi="Calibri" w:eastAsia="Calibri" w:cs="Calibri"/><w:sz w:val="22"/><w:lang w:val="vi-VN"/></w:rPr></w:rPrDefault>
<w:pPrDefault><w:pPr><w:spacing w:after="140" w:line="276" w:lineRule="auto"/></w:pPr></w:pPrDefault></w:docDefaults>
<w:style w:type="paragraph" w:default="1" w:styleId="Normal"><w:name w:val="Normal"/><w:qFormat/></w:style>
${styles
  .map(
    ({ id, name, kind = "paragraph", paragraph, run }) =>
      `<w:style w:type="${kind}" w:styleId="${id}"><w:name w:val="${name}"/>${kind === "paragraph" ? '<w:basedOn w:val="Normal"/>' : ""}<w:qFormat/>${paragraph ? `<w:pPr>${paragraph}</w:pPr>` : ""}${run ? `<w:rPr>${run}</w:rPr>` : ""}</w:style>`,
  )
  .join("\n")}
</w:styles>`;

const levels = (format: (level: number) => string, text: (level: number) => string) =>
  Array.from({ length: 9 }, (_, level) => {
    // Each level moves in by 360 twips, a quarter of an inch: level 0 stands at 360, level 2 at
    // 1080. The hanging indent puts the label one step to the left of the text.
    const indent = `<w:pPr><w:ind w:left="${360 * (level + 1)}" w:hanging="360"/></w:pPr>`;
    return `<w:lvl w:ilvl="${level}"><w:start w:val="1"/><w:numFmt w:val="${format(level)}"/><w:lvlText w:val="${escapeXmlAttribute(text(level))}"/><w:lvlJc w:val="left"/>${indent}</w:lvl>`;
  }).join("");

/** What a level of a list has before its items, when no usual sign and no digits with a point. */
export interface LevelLabels {
  /**
   * Counts from 0, like `w:ilvl`. One set of labels changes this level alone; the other eight keep
   * the usual ones.
   */
  readonly level: number;
  readonly format?: "upperLetter" | "lowerLetter" | "upperRoman" | "lowerRoman" | undefined;
  /** The sign, or what stands around the number, which is its "%". */
  readonly sign?: string | undefined;
}

/** The nine levels of a list of bullets, or of numbers. */
export function abstractListXml(
  id: number,
  kind: "bullet" | "ordered",
  labels?: LevelLabels,
): string {
  const own = (level: number) => (level === labels?.level ? labels : undefined);
  // Levels count from 0 but the placeholders of `w:lvlText` from 1, hence the added one: "%." at
  // level 0 becomes "%1.", and a sign "(%)" at level 2 becomes "(%3)". Only the first "%" is
  // replaced. For bullets a `format` has no effect.
  const content =
    kind === "bullet"
      ? levels(
          () => "bullet",
          level => own(level)?.sign ?? usualBullet(level),
        )
      : levels(
          level => own(level)?.format ?? "decimal",
          level => (own(level)?.sign ?? "%.").replace("%", `%${level + 1}`),
        );
  return `<w:abstractNum w:abstractNumId="${id}"><w:multiLevelType w:val="hybridMultilevel"/>${content}</w:abstractNum>`;
}

/** The bullets are number 1; each numbered list has a number of its own, so that it counts from its own start. */
export function numberingXml(starts: readonly { start: number; level: number }[]): string {
  // Numbers begin at 2 because 1 belongs to the bullets: the first numbered list is 2, the second
  // 3. All share abstract definition 1, and the override restarts the count at the list's own
  // level, such as at 5 for a list that begins with 5.
  const lists = starts.map(
    ({ start, level }, index) =>
      `<w:num w:numId="${index + 2}"><w:abstractNumId w:val="1"/><w:lvlOverride w:ilvl="${level}"><w:startOverride w:val="${start}"/></w:lvlOverride></w:num>`,
  );
  // The schema wants all `w:abstractNum` elements before the first `w:num`. The ids 0 and 1 given
  // here are those to which the `w:num` elements refer.
  return `${xmlHead}<w:numbering ${namespaces}>
${abstractListXml(0, "bullet")}${abstractListXml(1, "ordered")}
<w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num>${lists.join("")}
</w:numbering>`;
}

/** Word wants its two lines between text and notes first. */
export function footnotesXml(notes: readonly string[]): string {
  // The two separators take ids -1 and 0, which leaves 1 and up for the notes.
  const line = (id: number, type: string, mark: string) =>
    `<w:footnote w:type="${type}" w:id="${id}"><w:p><w:r><w:${mark}/></w:r></w:p></w:footnote>`;
  // A note's id is its place in the list plus one, and references in the text must use the same
  // number. Each note is ready XML and goes in unescaped.
  const entries = notes.map(
    (note, index) => `<w:footnote w:id="${index + 1}">${note}</w:footnote>`,
  );
  return `${xmlHead}<w:footnotes ${namespaces}>${line(-1, "separator", "separator")}${line(0, "continuationSeparator", "continuationSeparator")}${entries.join("")}</w:footnotes>`;
}

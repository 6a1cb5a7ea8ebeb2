/** What a paragraph shows, in words. Attached files and open ones are told by this one reader. */
import { writtenEquation } from "../../common/equations/written.ts";
import { fontOfLetters, type OldFonts } from "../../common/fonts/vietnamese-fonts.ts";
import { drawnWords } from "../../common/told/drawn.ts";
import { FORMULA, mark } from "../../common/told/marks.ts";
import { type ToldPiece, toldPieces } from "../../common/told/pieces.ts";
import { readableSigns } from "../../common/told/symbols.ts";
import type { DocxReadContext } from "../context.ts";
import { isEquationField, writtenEquationField } from "../equations/eq-field.ts";
import type { DocxComment, DocxStyleDisplay } from "../model/index.ts";
import { shownCheckBox } from "../text/fields.ts";
import { resolveRunFonts } from "../text/fonts.ts";
import type { Structure } from "../text/lists-and-headings.ts";
import { heightOfRise } from "../text/rise.ts";
import { textOfRunChild } from "../text/run.ts";
import {
  attributesOf,
  childrenNamed,
  collectOutermostElements,
  elementsOf,
  firstChild,
  type Maybe,
  readToggle,
  textContent,
  tryParseXml,
  valOf,
  walk,
  type XmlElement,
} from "../xml/nodes.ts";
import { integerOf, oneOf } from "../xml/values.ts";

/** What the words of a paragraph depend on. */
export interface Telling {
  readonly context: Structure &
    Pick<DocxReadContext, "xmlSpacePreserve" | "docDefaults" | "themeFonts" | "oldFonts">;
  /** The XML of each note, by "footnote:" or "endnote:" and its id. */
  readonly notes: ReadonlyMap<string, string>;
  readonly comments: readonly Pick<DocxComment, "id" | "author" | "text">[];
  /** What charts and diagrams say, by their relationships. */
  readonly graphics: ReadonlyMap<string, string>;
}

/**
 * The result for one paragraph; `linesOf` turns it into lines and tells the boxes after the text.
 */
export interface ToldParagraph {
  readonly text: string;
  /** The content of its text boxes. */
  readonly boxes: readonly XmlElement[];
  /** Whether it has words that do not show. */
  readonly hides: boolean;
}

/**
 * What a run passes down to the pieces in it. An empty one means plain, visible text in no known
 * font.
 */
interface Look extends Omit<ToldPiece, "text"> {
  readonly font?: string;
  readonly hidden?: boolean;
}

/**
 * One field between its "begin" and its "end" edge; fields may lie inside each other.
 */
interface Field {
  /**
   * Grows with each `w:instrText`, as a code may be split over several runs, so it is whole only
   * at the "end" edge.
   */
  code: string;
  /** Its code has ended, and what follows shows. */
  shows: boolean;
  /** How many pieces there were when it did. */
  before: number;
  readonly box: Maybe;
}

/**
 * Each call has a `Teller` of its own, so open fields do not carry over: an edge whose "begin"
 * stands in another paragraph is passed over.
 */
export function tellParagraph(paragraph: XmlElement, telling: Telling): ToldParagraph {
  const style = valOf(firstChild(paragraph, "w:pPr"), "w:pStyle");
  const teller = new Teller(telling, textStyle(telling.context, style));
  teller.all(paragraph, {});
  return { text: toldPieces(teller.pieces), boxes: teller.boxes, hides: teller.hides };
}

/** How text looks by the style of its paragraph, which is the document's usual one where none is named. */
function textStyle({ styles, docDefaults }: Telling["context"], id = ""): DocxStyleDisplay {
  // An id that names no known style falls back to the default one, just as a missing id does.
  const style =
    styles.get(id) ?? styles.values().find(style => style.isDefault && style.type === "paragraph");
  // Spread last, so that a font of the style wins over the document's default.
  return { fontAscii: docDefaults?.asciiFont, ...style?.display } as DocxStyleDisplay;
}

/** Shows the words behind the name of what a click on them does. */
const buttonField = /^\s*(?:MACRO|GOTO)BUTTON\s+\S+\s(.*)/is;

const SOFT_HYPHEN = "\u00ad";

/**
 * Walks the paragraph once in document order. Shown text goes through `#add`, which alone decides
 * whether it becomes a piece, while `#fields` holds what is open at that point.
 */
class Teller {
  readonly pieces: ToldPiece[] = [];
  readonly boxes: XmlElement[] = [];
  hides = false;
  readonly #telling: Telling;
  readonly #ofParagraph: DocxStyleDisplay;
  /**
   * A stack with the innermost open field last; edges and codes concern that one.
   */
  readonly #fields: Field[] = [];

  constructor(telling: Telling, ofParagraph: DocxStyleDisplay) {
    this.#telling = telling;
    this.#ofParagraph = ofParagraph;
  }

  all(parent: Maybe, look: Look): void {
    for (const child of elementsOf(parent)) this.#tell(child, look);
  }

  #tell(element: XmlElement, look: Look): void {
    const { name, attributes } = element;
    switch (name) {
      case "w:pPr":
      case "w:rPr":
      case "w:sdtPr":
      case "w:rt":
        break;
      case "w:del":
      case "w:moveFrom":
        // Set even though nothing is read from it, so that a paragraph emptied by tracked changes
        // leaves no bare heading or list dash.
        this.hides = true;
        break;
      case "w:r":
        // The look is made anew from the run's own properties and replaces the one handed down, so
        // a run inside another, as in a phonetic guide, does not inherit from it.
        this.all(element, this.#lookOf(firstChild(element, "w:rPr")));
        break;
      case "w:fldChar":
        this.#meetEdge(element, look);
        break;
      case "w:softHyphen": {
        // It shows nothing, unless the font has a letter there.
        const shown = this.#shown(SOFT_HYPHEN, look);
        if (shown !== SOFT_HYPHEN) this.#add(shown, look);
        break;
      }
      case "w:instrText": {
        const field = this.#fields.at(-1);
        if (field) field.code += textContent(element);
        break;
      }
      case "w:fldSimple":
        if (isEquationField(attributes["w:instr"] ?? ""))
          this.#add(mark("equation", writtenEquationField(attributes["w:instr"] ?? "")), {});
        else this.all(element, look);
        break;
      case "m:oMath":
        // The empty look keeps an equation from being struck, raised or hidden; it is still
        // dropped inside a field's code.
        this.#add(mark("equation", writtenEquation(element)), {});
        break;
      case "w:drawing":
      case "w:pict":
      case "w:object":
        // `#drawing` runs before `#add`, so the text boxes are collected even where the sign
        // itself does not show. Only the hiding of the run counts for a sign.
        this.#add(this.#drawing(element), { hidden: look.hidden });
        break;
      case "w:footnoteReference":
      case "w:endnoteReference":
      case "w:commentReference":
        this.#add(this.#aside(element), {});
        break;
      default: {
        // What gives no text is taken as a wrapper, such as a link or an insertion, and its
        // children are told with the same look.
        const text = textOfRunChild(element, this.#telling.context.xmlSpacePreserve);
        if (text) this.#add(this.#shown(text, look), look);
        else this.all(name === "mc:AlternateContent" ? chosen(element) : element, look);
      }
    }
  }

  #shown(text: string, { font }: Look): string {
    return readableSigns(text, fontOfLetters(font, this.#telling.context.oldFonts, text));
  }

  #add(text: string, { height, struck, hidden }: Look): void {
    // Every open field must be past its code, not just the innermost: the result of a field nested
    // in another's code is part of that code.
    if (!text || this.#fields.some(({ shows }) => !shows)) return;
    if (hidden) this.hides = true;
    else this.pieces.push({ text, height, struck });
  }

  #lookOf(rPr: Maybe): Look {
    const { styles, themeFonts } = this.#telling.context;
    const own = styles.get(valOf(rPr, "w:rStyle") ?? "")?.display;
    // Later wins: the character style over the paragraph's. What the run itself states goes before
    // both, below.
    const style: DocxStyleDisplay = { ...this.#ofParagraph, ...own };
    const { latin = style.fontAscii } = resolveRunFonts(attributesOf(rPr, "w:rFonts"), themeFonts);
    // `??` passes on only what is not written, so a run with `w:strike` set to "0" stays unstruck
    // in a struck style, and "baseline" undoes a superscript one.
    return {
      font: latin,
      height:
        oneOf(valOf(rPr, "w:vertAlign"), "superscript", "subscript", "baseline") ??
        style.vertAlign ??
        heightOfRise(integerOf(valOf(rPr, "w:position"))),
      struck: readToggle(rPr, "w:strike") ?? readToggle(rPr, "w:dstrike") ?? style.strike,
      hidden: readToggle(rPr, "w:vanish") ?? style.vanish,
    };
  }

  #meetEdge(edge: XmlElement, look: Look): void {
    const type = edge.attributes["w:fldCharType"];
    const field = this.#fields.at(-1);
    if (type === "begin") {
      const box = firstChild(edge, "w:ffData", "w:checkBox");
      // Until "separate" comes, `shows` is false and `#add` drops what it meets.
      this.#fields.push({ code: "", shows: false, before: 0, box });
    } else if (type === "separate" && field) {
      field.shows = true;
      field.before = this.pieces.length;
    } else if (type === "end" && field) {
      // This must come before the calls of `#add` below: a field without a "separate" edge still
      // has `shows` false and would swallow its own check box, equation or button words.
      this.#fields.pop();
      if (field.box) this.#add(shownCheckBox(field.box), look);
      // With 3 pieces at "separate" and 5 now, the result has been told already and the code is
      // not needed. A check box added just above counts as a result too.
      const hasResult = field.shows && this.pieces.length > field.before;
      if (hasResult) return;
      // Without a result the code speaks: "MACROBUTTON Go Click here" gives "Click here". Other
      // codes give the empty text, which `#add` ignores.
      if (isEquationField(field.code))
        this.#add(mark("equation", writtenEquationField(field.code)), { hidden: look.hidden });
      else this.#add(buttonField.exec(field.code)?.[1] ?? "", look);
    }
  }

  #aside({ name, attributes }: XmlElement): string {
    const { notes, comments } = this.#telling;
    const id = attributes["w:id"] ?? "";
    // "w:footnoteReference" becomes "footnote", which with the id makes the key that `notesOf`
    // writes, such as "footnote:3".
    const kind = name.slice("w:".length, -"Reference".length);
    if (kind === "comment") {
      const { author = "", text = "" } = comments.find(comment => comment.id === id) ?? {};
      // The author is named only before words; a comment that is not found gives a mark with empty
      // text.
      return mark(kind, author && text ? `${author}: ${text}` : text);
    }
    const note = tryParseXml(notes.get(`${kind}:${id}`) ?? "");
    // A forged note may refer to itself.
    const telling = { ...this.#telling, notes: new Map() };
    // The notes are empty in this inner telling, so a reference inside a note gives a mark without
    // words and the recursion ends.
    return mark(
      kind,
      collectOutermostElements(note, "w:p")
        .map(paragraph => tellParagraph(paragraph, telling).text)
        .join(" "),
    );
  }

  #drawing(drawing: XmlElement): string {
    // Boxes inside a box are left out here; they turn up when the paragraphs of the outer one are
    // told.
    const boxes = collectOutermostElements(drawing, "w:txbxContent");
    this.boxes.push(...boxes);
    // Leaves out what the text boxes hold, so that a picture inside a box does not make the whole
    // drawing a picture.
    const own = ownElements(drawing);
    const found = (...names: string[]) => own.find(({ name }) => names.includes(name));
    const shown = found("wp:docPr", "v:shape")?.attributes;
    const description = shown?.descr ?? shown?.alt ?? "";
    if (drawing.name === "w:object") {
      const program = found("o:OLEObject")?.attributes.ProgID;
      // What stands in the line without its program is a formula that was converted or pasted.
      return !program || /equation|mathtype/i.test(program) ? FORMULA : mark("object", description);
    }
    // The order of the tests below decides: chart, diagram, words of shapes, picture, then word
    // art. In headers and footers `graphics` is empty, so the description stands in for a chart's
    // words.
    const { graphics } = this.#telling;
    const chart = found("c:chart", "cx:chart")?.attributes["r:id"];
    if (chart) return mark("chart", graphics.get(chart) ?? description);
    const diagram = found("dgm:relIds")?.attributes["r:dm"];
    if (diagram) return mark("diagram", graphics.get(diagram) ?? description);
    const words = own
      .filter(({ name }) => name === "a:txBody")
      .map(body => wordsDrawn(body, this.#telling.context.oldFonts));
    if (words.some(text => text.trim())) return mark("drawing", words.join(" ¶ "));
    if (found("pic:pic", "v:imagedata")) return mark("picture", description);
    const art = own.find(({ name, attributes }) => name === "v:textpath" && attributes.string);
    // Word art is given as plain text without a mark. A drawing that only frames text boxes adds
    // nothing, since their lines are told separately.
    return art?.attributes.string ?? (boxes.length > 0 ? "" : mark("drawing", description));
  }
}

/** Files keep some content in a second form for older programs. */
const chosen = (alternatives: XmlElement) =>
  firstChild(alternatives, "mc:Choice") ?? firstChild(alternatives, "mc:Fallback");

/** The text of a shape that stands on a canvas of its own, as slides have them. */
const wordsDrawn = (body: XmlElement, oldFonts: OldFonts): string =>
  childrenNamed(body, "a:p")
    .map(paragraph => drawnWords(paragraph, " ", oldFonts))
    .join(" ¶ ");

/** Those of a drawing that none of its text boxes holds. */
function ownElements(drawing: XmlElement): XmlElement[] {
  const own: XmlElement[] = [];
  walk(drawing, node => {
    if (typeof node === "string" || node.name === "w:txbxContent") return false;
    // `push` returns the new length, at least 1 and so never false, which lets `walk` go on into
    // the element.
    return own.push(node);
  });
  return own;
}

/*
 * Turns the XML of one paragraph into a flat list of runs by one recursive walk. The link,
 * insertion and deletion around a run travel down as an argument, while the open field and the
 * comments in force are kept on the collector. Runs pass through one gate, which drops those
 * before a field's result, holds the result back until the field ends, and otherwise appends to
 * the list. Merging comes after the walk.
 */
import type { RunContext } from "../context.ts";
import { DRAWING_RUN_CHILDREN } from "../drawings/run-image.ts";
import type { DocxRun, DocxRunLink } from "../model/index.ts";
import {
  childrenNamed,
  collectElements,
  firstChild,
  serializeNode,
  textContent,
  valOf,
  walk,
  type XmlElement,
} from "../xml/nodes.ts";
import { defined, notEmpty } from "../xml/values.ts";
import { type OpenField, runsOfField } from "./fields.ts";
import { mergeRuns } from "./merge-runs.ts";
import { readRevisionInfo } from "./revisions.ts";
import { readRun, splitRun, textOfRunChild } from "./run.ts";

/** What the elements around a run say of it. */
type Surroundings = Pick<DocxRun, "link" | "ins" | "del">;

/**
 * The runs of a `w:p`, with fields, notes, equations and phonetic guides as runs of their own. With `withImages` a
 * run carries its picture, if that is loaded already.
 */
export function collectRuns(
  paragraph: XmlElement,
  context: RunContext,
  withImages = false,
): DocxRun[] {
  return new RunCollector(paragraph, context, withImages).collect();
}

/** One walk through one paragraph. */
class RunCollector {
  readonly #paragraph: XmlElement;
  readonly #context: RunContext;
  readonly #withImages: boolean;
  readonly #inRtlStyle: boolean;
  readonly #runs: DocxRun[] = [];
  /**
   * The outermost field that is open; fields inside it share its instruction, its result and its
   * depth counter.
   */
  #field?: OpenField;
  #closedComments?: Set<string>;
  /** Comments whose range the walk is in, and those that wait for a run to stand on. */
  #activeComments: readonly string[] = [];
  #pendingComments: string[] = [];

  constructor(paragraph: XmlElement, context: RunContext, withImages: boolean) {
    this.#paragraph = paragraph;
    this.#context = context;
    this.#withImages = withImages;
    const styleId = valOf(firstChild(paragraph, "w:pPr"), "w:pStyle");
    this.#inRtlStyle = context.styles.get(styleId ?? "")?.display?.rtl ?? false;
  }

  collect(): DocxRun[] {
    this.#walk(this.#paragraph, {});
    // A field that ends in a later paragraph still shows its text here.
    for (const run of this.#field?.result ?? []) this.#runs.push(run);
    return mergeRuns(this.#runs);
  }

  #walk(parent: XmlElement, around: Surroundings): void {
    for (const child of parent.children) if (typeof child !== "string") this.#meet(child, around);
  }

  #meet(element: XmlElement, around: Surroundings): void {
    switch (element.name) {
      case "w:r":
        for (const piece of this.#piecesOf(element)) this.#meetRun(piece, around);
        break;
      case "w:ins":
      case "w:moveTo":
        // Each level spreads into a new object, so the mark ends with this element. Moved words
        // count as inserted at their new place and deleted at the old one.
        this.#walk(element, { ...around, ins: readRevisionInfo(element) });
        break;
      case "w:del":
      case "w:moveFrom":
        this.#walk(element, { ...around, del: readRevisionInfo(element) });
        break;
      case "w:hyperlink":
        this.#walk(element, { ...around, link: readLink(element, this.#context) });
        break;
      case "w:smartTag":
      case "w:sdt":
      case "w:sdtContent":
      case "w:fldSimple":
      case "w:customXml":
      case "w:dir":
      case "w:bdo":
      case "m:oMathPara":
        this.#walk(element, around);
        break;
      case "mc:AlternateContent":
        this.#walk(firstChild(element, "mc:Choice") ?? element, around);
        break;
      case "m:oMath":
        this.#emit(equationRun(element), around);
        break;
      case "w:br":
        this.#emit({ text: textOfRunChild(element, false) }, around);
        break;
      case "w:commentRangeStart":
      case "w:commentRangeEnd":
        this.#meetCommentEdge(element);
    }
  }

  /** A run is read as one thing: one that holds several pictures, or a whole field, is cut up first. */
  #piecesOf(run: XmlElement): XmlElement[] {
    // Uncut, the loop in `#meetRun` would reach the field's end before the run's text is emitted,
    // and a `4` between separate and end would land after the field instead of in its result.
    if (firstChild(run, "w:fldChar")) return splitRun(run, () => true);
    if (!this.#withImages || childrenNamed(run, ...DRAWING_RUN_CHILDREN).length < 2) return [run];
    return splitRun(run, ({ name }) => DRAWING_RUN_CHILDREN.includes(name));
  }

  #meetRun(element: XmlElement, around: Surroundings): void {
    for (const child of element.children) {
      if (typeof child === "string") continue;
      const { name, attributes } = child;
      if (name === "w:fldChar") this.#meetFieldEdge(attributes["w:fldCharType"], element, around);
      else if (name === "w:instrText" && this.#field) this.#field.instruction += textContent(child);
      else if (name === "w:commentReference") this.#meetCommentReference(attributes["w:id"] ?? "");
      else if (name === "w:ruby") this.#emit(rubyRun(child), around);
      else if (name === "w:footnoteReference" || name === "w:endnoteReference") {
        const run = noteRun(child, this.#context);
        // Text in the same run is the note's own mark, for which its number stands.
        if (!run) continue;
        this.#emit(run, around);
        return;
      }
    }
    this.#emit(
      readRun(element, this.#context, this.#inRtlStyle, this.#withImages && !this.#field),
      around,
    );
  }

  /**
   * `beforeResult` holds the depths whose separator has not come yet, and runs are dropped while
   * it is not empty. For a field in the instruction of another it goes {1}, {1, 2}, then {1} at
   * the inner separator, so the inner result stays hidden. For a field in the outer result it goes
   * {}, {2}, {}, and the inner result shows.
   */
  #meetFieldEdge(type: string | undefined, run: XmlElement, around: Surroundings): void {
    if (type === "begin") {
      this.#field ??= {
        begin: run,
        instruction: "",
        result: [],
        depth: 0,
        beforeResult: new Set(),
      };
      this.#field.beforeResult.add(++this.#field.depth);
      return;
    }
    const field = this.#field;
    if (!field || (type !== "separate" && type !== "end")) return;
    // An end lifts the block too, for a field that has no separator.
    field.beforeResult.delete(field.depth);
    if (type === "separate" || --field.depth > 0) return;
    // Cleared before the runs are emitted, or `#emit` would push them back into the finished
    // field's own result.
    this.#field = undefined;
    for (const shown of runsOfField(field, around.del !== undefined)) this.#emit(shown, around);
  }

  /** Only a range that begins and ends in this paragraph marks runs; the block tells of the others. */
  #meetCommentEdge({ name, attributes }: XmlElement): void {
    const id = attributes["w:id"] ?? "";
    this.#closedComments ??= closedCommentRanges(this.#paragraph);
    if (!this.#closedComments.has(id)) return;
    // Taking the id out first keeps a repeated start from listing it twice, and is all that an end
    // has to do. With 100 others open, a further start is ignored.
    const others = this.#activeComments.filter(active => active !== id);
    const begins = name === "w:commentRangeStart" && others.length < mostCommentsOnRun;
    this.#activeComments = begins ? [...others, id] : others;
  }

  #meetCommentReference(id: string): void {
    if (!this.#context.referenceOnlyComments?.has(id)) return;
    // The comment goes to the run before its reference; with no run yet, it waits for the next one
    // that is emitted.
    const last = this.#runs.at(-1);
    if (last) addComments(last, [id]);
    else this.#pendingComments.push(id);
  }

  /**
   * The result of a field passes here twice, once when it is read and again at the field's end. So
   * a link or mark from the first time is kept, and only gaps are filled from around the end.
   */
  #emit(run: DocxRun | undefined, { link, ins, del }: Surroundings): void {
    if (!run || this.#field?.beforeResult.size) return;
    if (link) run.link ??= link;
    if (ins) run.ins ??= ins;
    if (del) run.del ??= del;
    addComments(run, this.#activeComments);
    // `splice` empties the list as it reads it, so a waiting comment lands on one run only; a
    // dropped run has returned earlier and uses up none.
    addComments(run, this.#pendingComments.splice(0));
    (this.#field?.result ?? this.#runs).push(run);
  }
}

/** Every run lists the comments over it: without a bound, a small forged file would fill the memory. */
const mostCommentsOnRun = 100;

/**
 * Keeps the first 100 before sorting, so comments already on the run win over new ones. The order
 * is that of strings: `10` comes before `9`.
 */
function addComments(run: DocxRun, ids: readonly string[]): void {
  if (ids.length === 0) return;
  run.commentIds = [...new Set([...(run.commentIds ?? []), ...ids])]
    .slice(0, mostCommentsOnRun)
    .sort();
}

function closedCommentRanges(paragraph: XmlElement): Set<string> {
  const idsOf = (name: string) =>
    new Set(collectElements(paragraph, name).flatMap(edge => edge.attributes["w:id"] ?? []));
  return idsOf("w:commentRangeStart").intersection(idsOf("w:commentRangeEnd"));
}

/**
 * A relationship id wins over an anchor, and one that `rels` does not know gives an empty `href`.
 * An anchor `c` alone becomes `#c`.
 */
function readLink({ attributes }: XmlElement, { rels }: RunContext): DocxRunLink {
  const rId = notEmpty(attributes["r:id"]);
  const anchor = attributes["w:anchor"];
  const href = rId ? rels.get(rId)?.target : anchor && `#${anchor}`;
  return defined({ href: href ?? "", rId, tooltip: notEmpty(attributes["w:tooltip"]) });
}

/**
 * Deleted parts are kept out of the text, yet stay in the serialized equation.
 */
function equationRun(equation: XmlElement): DocxRun {
  let text = "";
  walk(equation, node => {
    if (typeof node === "string") return false;
    if (node.name === "m:t") text += textContent(node);
    return node.name !== "w:del";
  });
  return { text, math: { omml: serializeNode(equation) } };
}

function rubyRun(ruby: XmlElement): DocxRun | undefined {
  const partText = (name: string) =>
    childrenNamed(firstChild(ruby, name), "w:r")
      .flatMap(run => childrenNamed(run, "w:t"))
      .map(textContent)
      .join("");
  const text = partText("w:rubyBase");
  return text ? { text, ruby: { rt: partText("w:rt"), xml: serializeNode(ruby) } } : undefined;
}

/**
 * A note that has no number under its key, such as `footnote:5`, shows `*`. A reference without an
 * id gives nothing, and the caller then reads the run as ordinary text.
 */
function noteRun(
  { name, attributes }: XmlElement,
  { noteNumbers }: RunContext,
): DocxRun | undefined {
  const kind = name === "w:footnoteReference" ? "footnote" : "endnote";
  const id = attributes["w:id"];
  return id
    ? { text: String(noteNumbers?.get(`${kind}:${id}`) ?? "*"), noteRef: { kind, id } }
    : undefined;
}

/*
 * Writes OMML equations as MathML strings. The conversion is a recursion: convert looks an element
 * up in a table of constructs, and the entries call back into it for their children until the text
 * of the runs is reached. There text is cut into numbers, operators and letters and escaped. A
 * second form for display exchanges some signs in the finished string, so it depends on the exact
 * markup that the helpers write.
 */
import {
  argumentsOf,
  characterOf,
  delimitersOf,
  hasDegree,
  isHidden,
  isPlainRun,
  propertyOf,
  rowsOf,
  textsOfRun,
} from "../../common/equations/omml.ts";
import { escapeXmlText } from "../../common/xml/tags.ts";
import {
  childrenNamed,
  firstChild,
  type Maybe,
  textContent,
  type XmlElement,
} from "../xml/nodes.ts";
import { lookup } from "../xml/values.ts";

const operators = "+-−=<>±∓×÷·⋅∙*/!%&|,;:()[]{}′″∞→←↔⇒⇐⇔∈∉⊂⊃∪∩∀∃∧∨¬≤≥≠≈≡∼∝⊥∥°∂∇";
/**
 * Latin and Greek letters and the mathematical alphabets. The last range lies beyond 16 bits,
 * hence the u flag.
 */
const variable = /[A-Za-z\u0370-\u03FF\u{1D400}-\u{1D7FF}]/u;
/**
 * Keyed by the value of m:type. A value without an entry adds no attribute and gives an ordinary
 * fraction.
 */
const fractionAttributes = {
  noBar: ' linethickness="0"',
  lin: ' bevelled="true"',
  skw: ' bevelled="true"',
};

/**
 * Content and attributes go in unescaped, so text has to be escaped before it gets here.
 */
const tag = (name: string, content: string, attributes = "") =>
  `<${name}${attributes}>${content}</${name}>`;
/**
 * Without a second argument no stretchy attribute is written, and the renderer's own rule for the
 * sign applies.
 */
const operator = (text: string, stretchy?: boolean) =>
  tag("mo", escapeXmlText(text), stretchy === undefined ? "" : ` stretchy="${stretchy}"`);
const convertAll = (parent: Maybe) => argumentsOf(parent).map(convert).join("");
const row = (parent: Maybe) => tag("mrow", convertAll(parent));

/** The named children of a construct, each as a row. */
const parts = (element: XmlElement, ...names: string[]) =>
  names.map(name => row(firstChild(element, `m:${name}`))).join("");
/**
 * Anything but "top", a missing position included, puts the sign below.
 */
const underOrOver = (element: XmlElement) =>
  propertyOf(element, "m:pos") === "top" ? "mover" : "munder";

/**
 * The order of the parts is the one MathML asks for, which can differ from that of the file: mroot
 * takes the radicand first and the degree second, though OMML writes m:deg before m:e.
 */
const constructs: Readonly<Record<string, (element: XmlElement) => string>> = {
  "m:r": run =>
    textsOfRun(run)
      .map(text => mathTextToMathml(text, isPlainRun(run)))
      .join(""),
  "m:t": text => mathTextToMathml(textContent(text), false),
  "m:f": e =>
    tag("mfrac", parts(e, "num", "den"), lookup(fractionAttributes, propertyOf(e, "m:type"))),
  "m:sSup": e => tag("msup", parts(e, "e", "sup")),
  "m:sSub": e => tag("msub", parts(e, "e", "sub")),
  "m:sSubSup": e => tag("msubsup", parts(e, "e", "sub", "sup")),
  "m:sPre": e => tag("mmultiscripts", `${parts(e, "e")}<mprescripts/>${parts(e, "sub", "sup")}`),
  "m:rad": e => (hasDegree(e) ? tag("mroot", parts(e, "e", "deg")) : tag("msqrt", parts(e, "e"))),
  "m:d": delimited,
  "m:nary": nary,
  "m:func": e => tag("mrow", parts(e, "fName") + operator("\u2061") + parts(e, "e")),
  "m:limLow": e => tag("munder", parts(e, "e", "lim")),
  "m:limUpp": e => tag("mover", parts(e, "e", "lim")),
  "m:acc": e => tag("mover", parts(e, "e") + operator(characterOf(e)), ' accent="true"'),
  "m:bar": e =>
    tag(underOrOver(e), parts(e, "e") + operator(underOrOver(e) === "mover" ? "¯" : "_", true)),
  "m:groupChr": e => tag(underOrOver(e), parts(e, "e") + operator(characterOf(e), true)),
  "m:m": table,
  "m:eqArr": table,
  "m:box": e => parts(e, "e"),
  "m:borderBox": e => parts(e, "e"),
  "m:phant": e =>
    propertyOf(e, "m:zeroWid") === "1"
      ? tag("mpadded", parts(e, "e"), ' width="0"')
      : parts(e, "e"),
};

/** An `m:oMath` as MathML, in which all text is escaped; the empty text when it shows nothing. */
export function ommlToMathml(equation: XmlElement): string {
  // An equation without content stays the empty string instead of an empty math element, and
  // buildEquationBlock can then leave the field out.
  const content = convertAll(equation);
  return content && tag("math", tag("mrow", content), ' display="block"');
}

/**
 * Signs of which a font draws another in its place as the file means it: a minus is often the hyphen of the keyboard,
 * and what stands over several letters has to reach over all of them.
 */
const shownInstead = [
  ["<mo>-</mo>", "<mo>−</mo>"],
  ["<mo>^</mo></mover>", "<mo>\u0302</mo></mover>"],
  ["<mo>\u20D7</mo></mover>", "<mo>→</mo></mover>"],
  ["<mo>\u0304</mo></mover>", '<mo class="bar">¯</mo></mover>'],
  ["<mo>\u0305</mo></mover>", '<mo class="bar">¯</mo></mover>'],
  ['<mo stretchy="true">¯</mo></mover>', '<mo class="bar">¯</mo></mover>'],
  ['<mo stretchy="true">_</mo></munder>', '<mo class="bar">_</mo></munder>'],
] as const;

/** An equation as MathML that is there to be looked at. A page's style draws the bars, which few fonts have in any length. */
export const shownEquation = (equation: XmlElement): string =>
  shownInstead.reduce(
    (mathml, [written, shown]) => mathml.replaceAll(written, shown),
    ommlToMathml(equation),
  );

function convert(element: XmlElement): string {
  // An element without an entry is replaced by what its children give, so the text inside an
  // unfamiliar wrapper is kept.
  return (lookup(constructs, element.name) ?? convertAll)(element);
}

function table(element: XmlElement): string {
  return tag(
    "mtable",
    rowsOf(element)
      .map(cells => tag("mtr", cells.map(cell => tag("mtd", row(cell))).join("")))
      .join(""),
  );
}

function delimited(element: XmlElement): string {
  // A delimiter that is the empty string stays empty and writes no mo, which is how a brace on one
  // side only comes about.
  const [open, close] = delimitersOf(element).map(
    character => character && operator(character, true),
  );
  // Just a missing sepChr falls back to the bar; an empty one joins the parts with nothing between
  // them.
  const separator = propertyOf(element, "m:sepChr") ?? "|";
  return tag(
    "mrow",
    open +
      childrenNamed(element, "m:e")
        .map(row)
        .join(separator && operator(separator)) +
      close,
  );
}

function nary(element: XmlElement): string {
  const character = characterOf(element);
  // If the file does not say where the limits go, an integral has them beside the sign and the
  // others above and below it.
  const stacked =
    (propertyOf(element, "m:limLoc") ?? (character === "∫" ? "subSup" : "undOvr")) === "undOvr";
  const limits = (["sub", "sup"] as const).filter(limit => !isHidden(element, limit));
  // The element's name is put together from the limits that are not hidden: both of them on a sum
  // give "underover" and so munderover, the upper one alone on an integral gives msup. Sub has to
  // stay before sup, since MathML tells the two apart by order.
  const places = limits
    .map(limit => (stacked ? { sub: "under", sup: "over" }[limit] : limit))
    .join("");
  const sign = operator(character, false);
  return tag(
    "mrow",
    (places ? tag(`m${places}`, sign + parts(element, ...limits)) : sign) + parts(element, "e"),
  );
}

function mathTextToMathml(text: string, plain: boolean): string {
  // Plain text such as "sin" stays whole in one mi; if it is only blanks it becomes mtext.
  if (plain) return text && tag(text.trim() ? "mi" : "mtext", escapeXmlText(text));
  // Digits and points are taken together, other signs one at a time: "12.5α" gives an mn with 12.5
  // and an mi with α. The u flag keeps a letter beyond 16 bits in one piece.
  return text.replace(/([\d.]+)|./gsu, (token, number) => {
    if (number) return tag("mn", token);
    if (token === " ") return "";
    // Brackets typed as text keep their size; those of an m:d go through delimited and stretch.
    if (operators.includes(token))
      return operator(token, "()[]{}|".includes(token) ? false : undefined);
    return tag(variable.test(token) ? "mi" : "mtext", escapeXmlText(token));
  });
}

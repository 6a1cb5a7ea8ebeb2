/*
 * Checks how merged joins the words and looks of two versions of a text that were changed apart.
 * Documents are written in a short notation: docOf and marksOf build nodes from it, and textOf
 * writes the result back, so that expectations are plain strings. The tables of properties serve
 * both ways, which keeps the two directions in step. The first group has changes that go together,
 * whichever side comes back; the second has conflicts, where the order of the arguments counts.
 */
import type { Mark, Node } from "prosemirror-model";
import { expect, test } from "vitest";
import { linkWrapper } from "../editing/insert.ts";
import { inlineOf, marks, nodes, pathOf, rPrOf, type Wrapper } from "../model/schema.ts";
import { merged } from "./merging.ts";

/**
 * textOf lists names in the order of these keys, so an expected text has to say "b,i" and
 * "red,s14", not the reverse. It finds them by searching the XML, so none of these strings may be
 * part of another.
 */
const properties: Readonly<Record<string, string>> = {
  b: "<w:b/>",
  i: "<w:i/>",
  red: '<w:color w:val="FF0000"/>',
  blue: '<w:color w:val="0000FF"/>',
  s13: '<w:sz w:val="26"/>',
  s14: '<w:sz w:val="28"/>',
  s15: '<w:sz w:val="30"/>',
  sub: '<w:vertAlign w:val="subscript"/>',
};
const ofLines: Readonly<Record<string, string>> = {
  ">": '<w:jc w:val="right"/>',
  "^": "<w:keepNext/>",
};
/**
 * Has no `href`, by which textOf tells it from a link and writes "ins".
 */
const tracked: Wrapper = { id: 7, open: '<w:ins w:id="7" w:author="An">', close: "</w:ins>" };

/**
 * The merging counts an object as a letter of its line only if its XML begins with "<m:"; `text`
 * is what textOf shows for it.
 */
const equation = { xml: "<m:oMath/>", text: "√", bare: true };

/**
 * Lines between "/". In them "[b,i một]" is bold and italic, "[ins một]" a tracked insertion, "[#a một]" a link to "#a",
 * and "[b √]" an equation. Signs in front are properties of the line.
 */
function docOf(text: string): Node {
  const lines = text.split("/").map(line => {
    const [signs = ""] = /^[>^]*/.exec(line) ?? [];
    const pPr = [...signs].map(sign => ofLines[sign]).join("");
    // Only the first blank after the names parts them from the words: "[i  ba]" is an italic "
    // ba", with its blank. Outside brackets `names` is empty and `words` is the whole match.
    const runs = Array.from(
      line.slice(signs.length).matchAll(/\[(\S+) (.*?)\]|[^[]+/g),
      ([all, names = "", words = all]) => {
        const set = marksOf(names.split(","));
        return words === "√" ? nodes.object.create(equation, null, set) : inlineOf(words, set);
      },
    );
    // A line without signs keeps an empty string instead of an empty element.
    return nodes.paragraph.create({ pPr: pPr && `<w:pPr>${pPr}</w:pPr>` }, runs.flat());
  });
  return nodes.doc.create(null, nodes.section.create(null, lines));
}

function marksOf(names: readonly string[]): Mark[] {
  // Wrappers stand in the order of the names, so "#a,ins" puts the link around the insertion.
  const path = names.flatMap(name =>
    name === "ins" ? tracked : name.startsWith("#") ? linkWrapper(name) : [],
  );
  const rPr = names.map(name => properties[name] ?? "").join("");
  return [
    ...(path.length > 0 ? [marks.within.create({ path })] : []),
    marks.run.create({ rPr: rPr && `<w:rPr>${rPr}</w:rPr>` }),
  ];
}

function textOf(doc: Node): string {
  const namesIn = (xml: string, table: Readonly<Record<string, string>>) =>
    Object.keys(table).filter(name => xml.includes(table[name] ?? ""));
  const lines = doc.child(0).children.map(({ attrs, children }) => {
    const runs = children.map(({ text, attrs, marks }) => {
      const around = pathOf(marks).map(({ href = "ins" }) => href);
      const names = [...around, ...namesIn(rPrOf(marks), properties)];
      const shown = text ?? attrs.text;
      // An array in a template is joined by commas, which gives back the form that docOf reads.
      return names.length > 0 ? `[${names} ${shown}]` : shown;
    });
    return [...namesIn(attrs.pPr, ofLines), ...runs].join("");
  });
  return lines.join("/");
}

// Each row has the earlier text, the shared one, her own and the result. Where 3 became 35, one
// word replaced one, so both digits go back to the old digit and take its bold. "chủ nhật" is new,
// but stands between words in place of letters that were all made bold, and becomes bold too.
// Before a full stop "nhé các em" gets no red, because the full stop, which was not made red,
// counts as well.
test.each([
  ["words, and a look", "A. 3\tB. 4", "A. 3\tB. 4 (cm)", "A. [b 3]\tB. 4", "A. [b 3]\tB. 4 (cm)"],
  [
    "a line in two, and a look",
    "A. 3 B. 4 C. 5",
    "A. 3/B. 4/C. 5",
    "A. 3 [b B. 4] C. 5",
    "A. 3/[b B. 4]/C. 5",
  ],
  ["words, and a look of the whole line", "A. 3", "A. 3 (cm)", "[b A. 3]", "[b A. 3 (cm)]"],
  [
    "words, and a look of an equation",
    "[b √] cm",
    "[b √] cm và m",
    "[s14 √] cm",
    "[s14 √] cm và m",
  ],
  ["two looks", "một hai ba", "[b một hai] ba", "một [i hai ba]", "[b một ][b,i hai][i  ba]"],
  ["words, and a look within a word", "H2O", "Nước là H2O", "H[sub 2]O", "Nước là H[sub 2]O"],
  [
    "a word in place of another",
    "A 3 là đúng",
    "A 35 là đúng",
    "A [b 3] là đúng",
    "A [b 35] là đúng",
  ],
  [
    "a new word that looks otherwise",
    "một",
    "một [red hai]",
    "[s14 một]",
    "[s14 một ][red,s14 hai]",
  ],
  ["words, and a look that is taken away", "[b,i một]", "[b,i một hai]", "[i một]", "[i một hai]"],
  ["words in a look that one of them has", "[b A.] 3", "[b A.] 3 cm", "[b A. 3]", "[b A. 3 cm]"],
  ["words, and a link", "xem bài", "hãy xem bài", "xem [#a bài]", "hãy xem [#a bài]"],
  [
    "a look, and another address",
    "[#a,b xem bài]",
    "[#a,b,i xem][#a,b  bài]",
    "[#b,b xem bài]",
    "[#b,b,i xem][#b,b  bài]",
  ],
  [
    "a tracked change, and a look",
    "một hai",
    "một [ins ba] hai",
    "[b một hai]",
    "[b một ][ins,b ba][b  hai]",
  ],
  [
    "a link around a tracked change",
    "[ins một] hai",
    "[ins một] hai ba",
    "[#a,ins một] hai",
    "[#a,ins một] hai ba",
  ],
  ["two properties of the line, and a look", ">một", ">^một", "[b một]", "^[b một]"],
  [
    "another line, and a look of the old one",
    "nghỉ thứ hai/Tuần 5",
    "họp tổ Toán/Tuần 5",
    "[b nghỉ thứ hai]/Tuần 5",
    "họp tổ Toán/Tuần 5",
  ],
  ["another word, and a look of the old one", "một/ba", "hai/ba", "[b một]/ba", "hai/ba"],
  [
    "corrected accents, another name and another line, and a look of all lines",
    "Giao vien: Văn/Tính tổng/Tuần 5",
    "Giáo viên: Anh/Vẽ hình/Tuần 5",
    "[s14 Giao vien: Văn]/[s14 Tính tổng]/[s14 Tuần 5]",
    "[s14 Giáo viên: Anh]/[s14 Vẽ hình]/[s14 Tuần 5]",
  ],
  [
    "another line behind its label, and looks of both",
    "Câu 2. Tính tổng a và b",
    "Câu 2. Vẽ hình",
    "[b,i Câu 2.][i  Tính tổng a và b]",
    "[b,i Câu 2.][i  Vẽ hình]",
  ],
  [
    "words in place of others, and a look of those",
    "lớp ta nghỉ thứ hai",
    "lớp ta nghỉ nhé các em",
    "lớp ta nghỉ [red thứ hai]",
    "lớp ta nghỉ nhé các em",
  ],
  [
    "the same before a full stop",
    "lớp ta nghỉ thứ hai.",
    "lớp ta nghỉ nhé các em.",
    "lớp ta nghỉ [red thứ hai].",
    "lớp ta nghỉ nhé các em.",
  ],
  [
    "words in place of others within a line, and a look of those",
    "nghỉ thứ hai nhé",
    "nghỉ chủ nhật nhé",
    "nghỉ [b thứ hai] nhé",
    "nghỉ [b chủ nhật] nhé",
  ],
  [
    "words within a look, and beside it",
    "một hai ba bốn",
    "một hai và ba và bốn",
    "một [b hai ba] bốn",
    "một [b hai và ba] và bốn",
  ],
  [
    "a shorter title, and a look",
    "Kế hoạch tuần 5 của tổ",
    "Kế hoạch",
    "[b Kế hoạch tuần 5 của tổ]",
    "[b Kế hoạch]",
  ],
  [
    "another date, and a look",
    "nghỉ 20-11-2026",
    "nghỉ 22-12-2026",
    "nghỉ [b 20-11-2026]",
    "nghỉ [b 22-12-2026]",
  ],
  ["capitals, and a look", "Đề thi", "ĐỀ THI", "[b Đề thi]", "[b ĐỀ THI]"],
  ["a blank, and a look", "Bài1", "Bài 1", "[b Bài1]", "[b Bài 1]"],
])("two who were apart: %s", (_, before, shared, own, expected) => {
  const [known, theirs, hers] = [before, shared, own].map(docOf) as [Node, Node, Node];
  const result = merged(known, theirs, hers).doc;
  expect(textOf(result)).toBe(expected);
  // With the sides exchanged the result has to be the same, as no row has both change one property
  // of the same letters differently.
  expect(textOf(merged(known, hers, theirs).doc)).toBe(expected);
  // Merging her text once more into the result may add nothing.
  expect(textOf(merged(known, result, hers).doc)).toBe(expected);
  // If only one side has changed, its document comes back whole; `eq` also compares what textOf
  // does not show.
  expect(merged(known, theirs, known).doc.eq(theirs)).toBe(true);
  expect(merged(known, known, hers).doc.eq(hers)).toBe(true);
});

// Here her own version, the third text, decides. From s13 the shared text went to s14 and hers to
// s15: the shared line is given s15, and hers keeps it. Different words added at the same place
// leave both lines, the shared one first, unless one line has all the words of the other.
test.each([
  ["colours", "một", "[red một]", "[blue một]", "[blue một]"],
  ["sizes, and words", "[s13 một]", "[s14 một hai]", "[s15 một]", "[s15 một hai]"],
  ["sizes, and her words", "[s13 một]", "[s14 một]", "[s15 một hai]", "[s15 một hai]"],
  ["words, and looks", "một", "[b một] hai", "một [i ba]", "[b một] hai/một [i ba]"],
  ["words, of which one has all", "một", "[b một] hai", "một hai ba", "[b một] hai ba"],
])("two who were apart and have both changed: %s", (_, before, shared, own, expected) => {
  expect(textOf(merged(docOf(before), docOf(shared), docOf(own)).doc)).toBe(expected);
});

// Without an earlier text nothing tells whether she took "hai" away or never had it, so it stays,
// and stays red.
test("two who have no earlier text in common: a word that only one has keeps its look", () => {
  const shared = docOf("[blue một ][red hai]");
  expect(textOf(merged(undefined, shared, docOf("[blue một]")).doc)).toBe(textOf(shared));
});

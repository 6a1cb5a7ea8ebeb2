// @vitest-environment jsdom
import { expect, test, vi } from "vitest";
import type { Block, Look } from "./content.ts";
import { copyWords } from "./fields.ts";
import { readWords } from "./read-html.ts";

// Runs before the imports are evaluated, so a module that reads this global while it loads finds
// it.
vi.hoisted(() => Object.assign(globalThis, { tavri: { language: async () => "vi" } }));

/**
 * Flattens a look into words: what is true gives its name, the rest their value. Height is cut to
 * "sup" or "sub" and follows the other looks, and a link comes last as its address. Bold with
 * colour "#ff0000" becomes "bold #ff0000".
 */
const looks = ({ height, link, ...look }: Look) =>
  Object.entries({
    ...look,
    ...(height && { [height.slice(0, 3)]: true }),
    ...(link && { link: link.href }),
  })
    .map(([name, value]) => (value === true ? name : value))
    .join(" ");

/** Words between braces after their looks; rows between slashes, with their spans. */
const told = (blocks: readonly Block[]): string =>
  blocks
    .map(block =>
      block.kind === "paragraph"
        ? block.pieces
            .map(piece => {
              // An equation, a picture or a page break has no words to compare, so its kind stands
              // for it.
              const text = piece.kind === "text" ? piece.text : piece.kind;
              const look = looks(piece.look);
              // A raised 2 after a plain x is told as "xsup{2}".
              return look ? `${look}{${text}}` : text;
            })
            .join("")
        : block.rows
            .map(places =>
              places
                .map(place => place && `${place.row}${place.column} ${told(place.cell.blocks)}`)
                .join("|"),
            )
            .join("/"),
    )
    .join("\n");

/**
 * Wraps a body as Word copies it, with the style sheet inside an HTML comment and marks around the
 * fragment. `style` adds rules to that sheet: the row with `span.Dap` has its colour and weight
 * only there, so it passes only if classes are looked up.
 */
const word = (body: string, style = "") =>
  `<html xmlns:o="urn:schemas-microsoft-com:office:office"><head><style><!-- p.MsoNormal {font-size:11.0pt; color:windowtext;} ${style} --></style></head><body><!--StartFragment-->${body}<!--EndFragment--></body></html>`;

// biome-ignore format: a table
test.each<[what: string, html: string, read: string]>([
  ["Word: raised and lowered", word("<p class=MsoNormal>6,02.10<sup>23</sup> H<sub>2</sub>O<o:p></o:p></p>"), "6,02.10sup{23} Hsub{2}O"],
  ["Word: marked answers", word("<p class=MsoNormal><b><span style='color:red'>A. Đúng</span></b> <span style='background:yellow;mso-highlight:yellow'>B. Vàng</span></p>"), "bold #ff0000{A. Đúng} #ffff00{B. Vàng}"],
  ["Word: a mark by a class", word("<p class=MsoNormal><span class=Dap>A</span> B</p>", "span.Dap {color:#00B050; font-weight:bold;}"), "bold #00b050{A} B"],
  ["Word: tabs between answers", word("<p class=MsoNormal>A. 1<span style='mso-tab-count:1'>        </span>B. 2</p>"), "A. 1\tB. 2"],
  ["Google Docs", `<b style="font-weight:normal;" id="docs-internal-guid-1"><p><span style="color:#000000;background-color:transparent;font-weight:400;white-space:pre-wrap;">10</span><span style="color:#000000;vertical-align:super;white-space:pre-wrap;">8</span><span style="color:#ff0000;font-weight:700;white-space:pre-wrap;"> đúng</span></p></b>`, "10sup{8}bold #ff0000{ đúng}"],
  ["LibreOffice", `<p><font color="#c9211e"><span style="background: #ffff00">đỏ</span></font> x<sup>2</sup></p>`, "#c9211e #ffff00{đỏ} xsup{2}"],
  ["Excel: merged headings", `<style>.xl65 {font-weight:700;}</style><table><col width=64><tr><td colspan=2 class=xl65>Điểm</td></tr><tr><td>8</td><td>9</td></tr></table>`, "00 bold{Điểm}|00 bold{Điểm}/10 8|11 9"],
  ["a dark web page: its own colours are no marks", `<p style="color:rgb(230,237,243);background-color:rgb(13,17,23)">x <span style="background-color:rgb(22,27,34)">y</span></p>`, "x y"],
  ["white letters on a mark keep their colour", `<p><span style="color:white;background:navy">x</span></p>`, "#ffffff #000080{x}"],
  ["a list in today's letters, though its font is named for older ones", `<table style="font-family:VNI-Times"><tr><td>Hoàng</td><td>Loan</td></tr><tr><td>Trần</td><td>Thị Mai</td></tr></table>`, "00 Hoàng|01 Loan/10 Trần|11 Thị Mai"],
  ["a list in older letters, behind another font", `<p style='font-family:Arial,"VNI-Times"'>Hoàng <b>Vaên</b> Thuaän</p>`, "Hồng bold{Văn} Thuận"],
])("%s", (_, html, read) => {
  // A merged cell is told at each place it covers, with the row and column where it begins: the
  // heading with `colspan=2` gives "00" twice, and the next row starts with "10".
  expect(told(readWords(html).blocks)).toBe(read);
});

// The selection also takes in the paragraph of class "spoken", yet its "Xa" must be absent from
// the copied text.
test("a text that is only read is copied as it is seen, with its raised figures", () => {
  document.body.innerHTML = `<p class="spoken">Xa</p><p>Xa 3·10<sup>8</sup> m</p>`;
  // `copyWords` works on the selected range and leaves the copy to the browser unless that holds a
  // `sup` or `sub`; here the raised 8 meets this.
  getSelection()?.selectAllChildren(document.body);
  const copied = new Map<string, string>();
  const clipboardData = { setData: (type: string, text: string) => copied.set(type, text) };
  // A plain event with a clipboard that can only `setData` is enough, as `copyWords` reads nothing
  // from it. The map keeps what is set by type, and of the two types only the plain text is
  // compared.
  copyWords(Object.assign(new Event("copy"), { clipboardData }) as unknown as ClipboardEvent);
  expect(copied.get("text/plain")).toBe("Xa 3·10⁸ m");
});

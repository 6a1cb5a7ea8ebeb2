/*
 * Checks how arbitrary HTML becomes a page for printing. Most tests compare the generated markup
 * as text; the last one prints in a real browser and looks into the bytes of the PDF, so it alone
 * sets up a platform.
 */
import { expect, test } from "vitest";
import { realBrowser } from "../../../platform/chromium/testing/real-browser.ts";
import { usePlatform } from "../../../platform/current.ts";
import { printDocumentHtml, printHtmlToPdf } from "./index.ts";

test.each([
  ['<p onclick="x()" style="a">A<script>alert(1)</script></p>', "<p>A</p>"],
  ['<a href="https://a.test">link</a> <img src="b.png" onerror="x()">', "link "],
  ["<my-box><b>in</b> a box</my-box>", "<b>in</b> a box"],
  ["<form><p>all gone</p></form><!-- secret --><svg><text>x</text></svg>", ""],
  ["<xmp><script>x()</script></xmp>", "&lt;script&gt;x()&lt;/script&gt;"],
  ["<textarea><script>x()</script></textarea>", "&lt;script&gt;x()&lt;/script&gt;"],
  [
    "<table><tr><td colspan=2 width=9>1",
    '<table><tbody><tr><td colspan="2">1</td></tr></tbody></table>',
  ],
  [
    '<ol start=12 type=A><li value="7">7<li value="x()">8</ol>',
    '<ol start="12" type="A"><li value="7">7</li><li>8</li></ol>',
  ],
])("%s prints as %s", async (body, printed) => {
  // The body tags around the expected text make this an exact match of the whole body, so
  // leftovers fail too.
  expect(await printDocumentHtml("a", body)).toContain(`<body>${printed}</body>`);
});

test("an equation is typeset, or stays as it is written", async () => {
  const body = '<p><span data-latex="x &lt; 2">$x$</span>, <b data-latex="<i>y"></b></p>';
  // The attribute arrives decoded, as "x < 2". The second equation gets undefined and appears as
  // its escaped source.
  const typeset = (latex: string) =>
    latex.startsWith("x") ? "<math><mi>x</mi></math>" : undefined;
  expect(await printDocumentHtml("a", body, typeset)).toContain(
    "<body><p><math><mi>x</mi></math>, &lt;i&gt;y</p></body>",
  );
});

test("a title stays a text", async () => {
  expect(await printDocumentHtml('</title><script>"&', "")).toContain(
    "<title>&#60;/title&#62;&#60;script&#62;&#34;&#38;</title>",
  );
});

test("a real PDF comes out, in which no script ran", async () => {
  const browser = await realBrowser();
  usePlatform(browser.platform);
  const script = '<script>document.title = "ran"</script>';
  // With the policy line taken out below, the printing itself has to stop the script; had it run,
  // the title would be "ran".
  const page = (await printDocumentHtml("Plan", "<h1>Plan</h1>")).replace("</body>", script);
  const pdf = Buffer.from(await printHtmlToPdf(page.replace(/<meta http-equiv.*>/, "")));
  await browser.end();
  // A4 is 210 mm wide, about 595 points.
  expect(pdf.toString("latin1")).toMatch(/^%PDF-.*\/Title \(Plan\).*\/MediaBox \[0 0 595/s);
});

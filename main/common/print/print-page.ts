import type { DefaultTreeAdapterTypes as Tree } from "parse5";

/** Nothing that the page names can load; only its inline style applies. */
const PRINT_CSP =
  "default-src 'none'; style-src 'unsafe-inline'; base-uri 'none'; form-action 'none'; frame-src 'none'; object-src 'none'; connect-src 'none'";

/** The body keeps off the right edge: borders there would be cut in half. */
const PRINT_STYLE = `
body { font: 11pt/1.5 'Helvetica Neue', Helvetica, Arial, 'PingFang SC', 'Hiragino Sans GB', 'Microsoft YaHei', 'Noto Sans CJK SC', sans-serif; color: #1a1a1a; margin: 0; padding-right: 1pt }
h1 { font-size: 20pt; line-height: 1.3; margin: 0 0 12pt }
h2 { font-size: 16pt; line-height: 1.3; margin: 16pt 0 8pt }
h3 { font-size: 13pt; line-height: 1.3; margin: 14pt 0 6pt }
h4, h5, h6 { font-size: 11pt; margin: 12pt 0 4pt }
p { margin: 0 0 8pt }
ul, ol { margin: 0 0 8pt; padding-left: 22pt }
li { margin: 0 0 3pt }
table { border-collapse: collapse; margin: 0 0 10pt; width: 100% }
th, td { border: 1pt solid #999; padding: 3pt 6pt; text-align: left; vertical-align: top }
th { background: #f0f0f0 }
pre { font-family: Consolas, Menlo, monospace; font-size: 9.5pt; background: #f5f5f5; border: 1pt solid #ddd; padding: 6pt 8pt; white-space: pre-wrap; overflow-wrap: break-word; margin: 0 0 8pt }
math { font-family: 'Cambria Math', 'STIX Two Math', 'Latin Modern Math', 'DejaVu Math TeX Gyre', math }
math .bar { font-size: 0 }
mover:has(> .bar) { border-top: 0.06em solid; padding-top: 0.1em }
munder:has(> .bar) { border-bottom: 0.06em solid; padding-bottom: 0.1em }
blockquote { border-left: 3pt solid #ccc; color: #555; margin: 0 0 8pt; padding-left: 10pt }
`;

const words = (text: string) => new Set(text.split(" "));

/** Gone with everything in them. */
const DROPPED_PRINT_ELEMENTS = words(
  "script style iframe frame frameset object embed link meta base form template noscript svg math",
);

/** Stay with hardly an attribute. Any other element gives way to what it holds. */
const KEPT_PRINT_ELEMENTS = words(
  "h1 h2 h3 h4 h5 h6 p div section article figure figcaption blockquote pre ul ol li dl dt dd hr br " +
    "table caption thead tbody tfoot tr th td b strong i em u s del ins sub sup small mark code kbd",
);

/** Without these a heading stands over the wrong columns, and a list counts anew from 1. */
const KEPT_PRINT_ATTRIBUTES = words("rowspan colspan start type value");
const PLAIN_PRINT_VALUE = /^(-?\d{1,4}|[aAiI])$/;

/** The MathML of an equation in LaTeX, with all text escaped; nothing for one that cannot be read. */
export type Typesetter = (latex: string) => string | undefined;

/** A whole page for printing, made from HTML that may come from anywhere. An element with `data-latex` is an equation. */
export async function printDocumentHtml(
  title: string,
  body: string,
  typeset: Typesetter = () => undefined,
): Promise<string> {
  return [
    "<!doctype html>",
    "<html>",
    "<head>",
    '<meta charset="utf-8">',
    `<meta http-equiv="Content-Security-Policy" content="${PRINT_CSP}">`,
    `<title>${escapeHtml(title)}</title>`,
    `<style>${PRINT_STYLE}</style>`,
    "</head>",
    `<body>${await sanitizePrintBody(body, typeset)}</body>`,
    "</html>",
  ].join("\n");
}

async function sanitizePrintBody(body: string, typeset: Typesetter): Promise<string> {
  const { parseFragment, serialize } = await import("parse5");
  const fragment = parseFragment(body);
  filterPrintNodes(fragment, latex => {
    const shown = typeset(latex) ?? escapeHtml(latex);
    return parseFragment(shown).childNodes;
  });
  return serialize(fragment);
}

function filterPrintNodes(
  parent: Tree.ParentNode,
  equation: (latex: string) => Tree.ChildNode[],
): void {
  parent.childNodes = parent.childNodes.flatMap((node): Tree.ChildNode[] => {
    if (node.nodeName === "#text") return [node];
    if (!("tagName" in node) || DROPPED_PRINT_ELEMENTS.has(node.tagName)) return [];
    const latex = node.attrs.find(({ name }) => name === "data-latex")?.value;
    if (latex) return equation(latex);
    filterPrintNodes(node, equation);
    if (!KEPT_PRINT_ELEMENTS.has(node.tagName)) return node.childNodes;
    node.attrs = node.attrs.filter(
      ({ name, value }) => KEPT_PRINT_ATTRIBUTES.has(name) && PLAIN_PRINT_VALUE.test(value),
    );
    return [node];
  });
  // Text is escaped by what it stands in: text out of <xmp> would still be written as markup.
  for (const child of parent.childNodes) child.parentNode = parent;
}

function escapeHtml(text: string): string {
  return text.replace(/[&<>"']/g, character => `&#${character.charCodeAt(0)};`);
}

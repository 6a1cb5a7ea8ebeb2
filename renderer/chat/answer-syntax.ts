/**
 * What an answer's Markdown means here, worked on the parsed text so that code and links stay as they were
 * written: numbers in brackets are citations, a line ends where it was ended, raised and lowered letters are such, and
 * pictures are links, since nothing is loaded for an answer.
 */

/** The part of a Markdown tree's nodes that matters here. */
interface Node {
  type: string;
  value?: string;
  url?: string;
  alt?: string | null;
  identifier?: string;
  referenceType?: string;
  children?: Node[];
  /** What it becomes on the page. */
  data?: { hName: string };
}

/** The start of a citation's address; its number follows. */
export const citeScheme = "cite://";

const text = (value: string): Node => ({ type: "text", value });
const link = (url: string, label: string): Node => ({ type: "link", url, children: [text(label)] });

function citations(value: string): Node[] {
  return value
    .split(/(\[\d+\])/)
    .filter(Boolean)
    .map(part => {
      const number = /^\[(\d+)\]$/.exec(part)?.[1];
      return number ? link(citeScheme + number, part) : text(part);
    });
}

/** The choices of a quiz stand one a line. */
function lines(value: string): Node[] {
  return value
    .split(/\r?\n/)
    .flatMap((line, index) => [...(index ? [{ type: "break" }] : []), ...citations(line)]);
}

/** Takes what stands between `<sup>` and `</sup>` together, and between `<sub>` and `</sub>`. */
function withHeights(nodes: readonly Node[]): Node[] {
  const isTag = ({ type, value }: Node, tag: string) =>
    type === "html" && value?.toLowerCase() === tag;
  const start = nodes.findIndex(node => isTag(node, "<sup>") || isTag(node, "<sub>"));
  const name = nodes[start]?.value?.slice(1, -1).toLowerCase() ?? "";
  const end = nodes.findIndex((node, i) => i > start && isTag(node, `</${name}>`));
  if (start < 0) return [...nodes];
  if (end < 0) return [...nodes.slice(0, start + 1), ...withHeights(nodes.slice(start + 1))];
  const raised = { type: name, data: { hName: name }, children: nodes.slice(start + 1, end) };
  return [...nodes.slice(0, start), raised, ...withHeights(nodes.slice(end + 1))];
}

function rewrite(node: Node, inLink: boolean): Node[] {
  const { type, value = "", url = "", alt, identifier = "", referenceType, children } = node;
  if (type === "text") return inLink ? [node] : lines(value);
  if (type === "image") return [inLink ? text(alt || url) : link(url, alt || url)];
  if (type === "imageReference") {
    const label = text(alt || identifier);
    return [inLink ? label : { ...node, type: "linkReference", children: [label] }];
  }
  if (type === "linkReference" && referenceType === "shortcut" && /^\d+$/.test(identifier))
    return citations(`[${identifier}]`);
  if (type === "html" && /^<br\s*\/?>$/i.test(value)) return [{ type: "break" }];
  if (children)
    node.children = withHeights(children).flatMap(child =>
      rewrite(child, inLink || type.startsWith("link")),
    );
  return [node];
}

interface Processor {
  data(): { micromarkExtensions?: unknown[] };
}

/**
 * The plugin for the Markdown parser. An answer is parsed in pieces, in which a definition would take its text away
 * and reach no other piece: only a piece that has been given the definitions of the answer reads them. Markup shows
 * as text, and what stands beside it is Markdown all the same.
 */
export function answerSyntax(this: unknown, options?: { definitions: boolean }) {
  const data = (this as Processor).data();
  const disable = options?.definitions ? [] : ["definition"];
  data.micromarkExtensions ??= [];
  data.micromarkExtensions.push({
    disable: { null: [...disable, "gfmFootnoteDefinition", "htmlFlow"] },
  });
  return (tree: unknown) => void rewrite(tree as Node, false);
}

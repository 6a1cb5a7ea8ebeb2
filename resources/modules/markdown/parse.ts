import type { Root } from "mdast";
import remarkGfm from "remark-gfm";
import remarkParse from "remark-parse";
import { unified } from "unified";

const reader = unified().use(remarkParse).use(remarkGfm).freeze();

/** The tree of a Markdown text, with tables, task lists and footnotes. */
export function parseMarkdown(text: string): Root {
  return reader.parse(text);
}

import type { Root } from "mdast";
import remarkParse from "remark-parse";
import { unified } from "unified";
import { markdownDialect } from "../../../ui/markdown-dialect.ts";

const reader = unified().use(remarkParse).use(markdownDialect).freeze();

/** The tree of a Markdown text, with tables, task lists and footnotes. */
export function parseMarkdown(text: string): Root {
  return reader.parse(text);
}

/*
 * Checks that checkedMainPart declares a prefix it does not know and lists it as ignorable,
 * whether an element uses it or only an attribute's value names it.
 */
import { expect, test } from "vitest";
import { namespaces } from "../../../../main/docx/package/namespaces.ts";
import type { Source } from "../model/source.ts";
import { checkedMainPart } from "./whole.ts";

/**
 * With no original paragraphs to pass over, all strings are searched for prefixes.
 */
const source = { paragraphs: new Map(), documentXml: "" } as unknown as Source;

test.each([
  ["an element", "<la:x/>"],
  [
    "a condition",
    `<mc:AlternateContent><mc:Choice Requires="w14 la"><w:p/></mc:Choice></mc:AlternateContent>`,
  ],
  ["a list of what may be passed over", `<w:p mc:Ignorable="la"/>`],
  ["a list of what is to be shown within", `<w:p mc:ProcessContent="la:x"/>`],
])("a prefix that %s names is declared", (_, xml) => {
  const open = `<w:document xmlns:w="${namespaces.w}"><w:body>`;
  const [root] = checkedMainPart([open, xml, "</w:body></w:document>"], source);
  expect(root).toContain('xmlns:la="urn:la"');
  expect(root).toContain('mc:Ignorable="la"');
});

// @vitest-environment jsdom
import { expect, test } from "vitest";
import { val, w } from "../../../../main/docx/testing.ts";
import { nodes } from "../model/schema.ts";
import type { Source } from "../model/source.ts";
import { markOnPage, numberNotes } from "./note-marks.ts";

/**
 * Puts the settings into the element of that kind of note within the section's own properties,
 * which win over the file's settings.
 */
const paper = (kind: string, ...more: string[]) => w("sectPr", "", w(`${kind}Pr`, "", ...more));

// Two sections with two counted marks each give four results. With "eachPage" numberNotes first
// writes 1 2 3 4, and markOnPage then overwrites each with start + 0, which is 1.
test.each([
  ["footnote", paper("footnote"), "1 2 3 4"],
  ["endnote", paper("endnote"), "i ii iii iv"],
  ["footnote", paper("footnote", val("numStart", 5), val("numFmt", "upperLetter")), "E F G H"],
  ["footnote", paper("footnote", val("numRestart", "eachSect")), "1 2 1 2"],
  ["footnote", paper("footnote", val("numRestart", "eachPage")), "1 1 1 1"],
])("marks of a %s with %s are %s", (kind, sectPr, marks) => {
  const source = { settingsXml: "" } as Source;
  const sections = ["", ""].map(() => {
    const dom = document.createElement("div");
    // The second mark has no kind, so it must not use up a number; if it did, the first row would
    // read 1 3 5 7.
    dom.innerHTML = `<i class=note-mark data-kind=${kind}></i><i class=note-mark></i>`.repeat(2);
    return { node: nodes.section.create({ sectPr }), dom };
  });
  numberNotes(sections, source);
  const all = sections.flatMap(({ node, dom }) =>
    Array.from(dom.querySelectorAll<HTMLElement>("[data-kind]"), mark => {
      // Each on a page of its own.
      markOnPage(mark, 0, node, source);
      return mark.textContent;
    }),
  );
  expect(all.join(" ")).toBe(marks);
});

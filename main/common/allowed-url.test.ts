/*
 * Runs isFileLink over rows of space-separated links, each row with one expected answer.
 */
import { expect, test } from "vitest";
import { isFileLink } from "./allowed-url.ts";

test.each([
  [
    "documents, pictures, sounds and films",
    true,
    "bai 2.docx ../Lớp%209/đề.pdf file:///C:\\Lan\\bai.pptx file:///home/lan/a.mp3 D:/phim.MP4#t=5 /C:/Lan/a.docx",
  ],
  ["programs", false, "calc.exe calc.exe#a.docx a.docx.lnk javascript:a.docx ms-word:ofe|u|a.docx"],
  [
    "servers",
    false,
    "\\\\may\\a.docx //may/a.docx file://may/a.docx file:////may/a.docx %5C%5Cmay%5Ca.docx C:\\\\may\\a.docx",
  ],
])("a copy's links to %s may come along: %s", (_, mayCome, links) => {
  // A space before a 2 does not split, so "bai 2.docx" stays one link with a space in its name.
  for (const link of links.split(/ (?!2)/)) expect(isFileLink(link), link).toBe(mayCome);
});

/*
 * Checks which typed texts become a web or mail address, and which ones are refused with an error.
 */
import { expect, test, vi } from "vitest";
import { webAddressOf } from "./web-address.ts";

// Vitest runs this before the imports, so `tavri` is there when the imported modules are loaded.
vi.hoisted(() => Object.assign(globalThis, { tavri: { language: async () => "vi" } }));

test.each([
  [" moet.gov.vn ", "https://moet.gov.vn/"],
  ["lan@truong.edu.vn", "mailto:lan@truong.edu.vn"],
  ["truong.edu.vn/de.docx", "https://truong.edu.vn/de.docx"],
  ["bit.ly/đề 1", "https://bit.ly/%C4%91%E1%BB%81%201"],
])("%j is an address", (typed, address) => expect(webAddressOf(typed)).toBe(address));

test.each([
  "",
  "Đề thi",
  "C:\\Bài\\đề.docx",
  "D:/Lan",
  "\\\\maychu\\de",
  "/home/lan/đề.docx",
  "bai-tap.docx",
  "../lop-9/bai-tap.pdf",
  "file:///C:/de.docx",
])("%j is none", typed => expect(() => webAddressOf(typed)).toThrow());

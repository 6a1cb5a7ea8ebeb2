/** What is copied from a note: its text as it is written, and beside it as it looks, for papers and slides. */
import type { ClipboardEvent } from "react";
import { FROM_NOTE } from "../common/copied/read.ts";
import { typeInto } from "./type-into.ts";

let writer: typeof import("./preview/html.ts") | undefined;

/** A copy cannot wait for what writes HTML. */
export async function readyToCopy(): Promise<void> {
  writer ??= await import("./preview/html.ts");
}

/** The font of the first words, as programs for code write it around all of them. */
const isCode = /^(?:\s|<[^>]*>)*?<[^>]*font-family:[^;"]*(?:monospace|consolas|courier|menlo)/i;

/** Whether HTML stands beside a text that is meant letter by letter. */
export const isWrittenSo = (html: string): boolean => html.includes(FROM_NOTE) || isCode.test(html);

export function copyFormatted(event: ClipboardEvent<HTMLTextAreaElement>): void {
  const { value, selectionStart, selectionEnd } = event.currentTarget;
  const text = value.slice(selectionStart, selectionEnd);
  const around = { webPictures: new Map(), footnotes: "", showPicture: "" };
  const blocks = text ? (writer?.blocksOf(text, around) ?? []) : [];
  const html = blocks.map(block => block.html).join("");
  // Words without any look are copied by the browser.
  if (!/<(?!\/?(?:p|br|wbr)\b)/.test(html)) return;
  event.preventDefault();
  event.clipboardData.setData("text/plain", text);
  event.clipboardData.setData("text/html", `<div ${FROM_NOTE}>${html}</div>`);
  if (event.type === "cut") typeInto(event.currentTarget, "", selectionStart, selectionEnd);
}

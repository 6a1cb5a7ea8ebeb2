/*
 * Loads the application once on the memory platform, then takes each bridge in turn and compares
 * the request channels it declares with those that have an answer. The platform must be in use
 * before `load` runs, since loading registers its channels there; the cases only read that shared
 * result.
 */
import { expect, test } from "vitest";
import { membersOf } from "../bridge/define.ts";
import { docsBridge } from "../bridge/docs.ts";
import { mainBridge } from "../bridge/main.ts";
import { markdownBridge } from "../bridge/markdown.ts";
import { meetingBridge } from "../bridge/meeting.ts";
import { pdfBridge } from "../bridge/pdf.ts";
import { sheetsBridge } from "../bridge/sheets.ts";
import { slidesBridge } from "../bridge/slides.ts";
import { threedBridge } from "../bridge/threed.ts";
import { usePlatform } from "../platform/current.ts";
import { memoryPlatform } from "../platform/memory/index.ts";
import { load } from "./start.ts";

const platform = memoryPlatform();
usePlatform(platform);
load();

test.for([
  mainBridge,
  meetingBridge,
  docsBridge,
  sheetsBridge,
  slidesBridge,
  pdfBridge,
  markdownBridge,
  threedBridge,
])("once loaded, the application answers whatever a page of $kind can ask", ({ members }) => {
  const answered = platform.channels.answered();
  const asked = membersOf(members).filter(member => member.kind === "request");
  // Comparing the leftover names with an empty list makes a failure show which channels lack an
  // answer.
  expect(asked.map(({ channel }) => channel).filter(name => !answered.includes(name))).toEqual([]);
});

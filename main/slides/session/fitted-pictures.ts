/** The frames into which replaced pictures were fitted. No file has a place for them. */
import type { Box, PictureElement } from "../../deck/model/index.ts";
import { type OpRecord, readOpBox } from "../../deck/ops/index.ts";
import { findElementByRef, slideKey } from "../../deck/writers/index.ts";
import type { SlidesSession } from "./session.ts";

/** What stays the same through undo, in a copy of the slide, after a save and for those who share the deck. */
function keyOf({ opened }: SlidesSession, { mediaRef, transform }: PictureElement): string {
  const { x, y, cx, cy } = transform.offset;
  return [opened.archive.entries.get(mediaRef)?.length, x, y, cx, cy].join();
}

/** Remembers the frames that some ops have fitted pictures into, which may be larger than those are now. */
export function noteFrames(session: SlidesSession, records: readonly OpRecord[]): void {
  for (const { op, slideId, elementKey = "" } of records) {
    if (op.op !== "setPictureSrcRect" || !op.frame) continue;
    const slide = session.opened.deck.slides.find(one => slideKey(one) === slideId);
    const picture = slide && findElementByRef(slide, elementKey);
    if (picture?.type === "picture")
      session.pictureFrames.set(keyOf(session, picture), readOpBox(op, "frame"));
  }
}

/** That frame, unless somebody has moved or resized the picture since. */
export function fittedInto(session: SlidesSession, picture: PictureElement): Box | undefined {
  return session.pictureFrames.get(keyOf(session, picture));
}

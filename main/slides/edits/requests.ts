/** From the words and pixels of a page's request to those of ops, and from an applied op to the reply. */
import type {
  AtWidth,
  Edited,
  EditedWithId,
  FillRequest,
  OnElement,
  OnSlide,
  PixelBox,
  StrokeRequest,
} from "../../../bridge/records/slides-edits.ts";
import { EMU_PER_POINT } from "../../common/units.ts";
import type { Box } from "../../deck/model/index.ts";
import type { EditOp } from "../../deck/ops/index.ts";
import { matchesElementRef } from "../../deck/writers/index.ts";
import { type applyOpsChecked, checkedOp } from "../session/apply.ts";
import { renderAllSlides, renderSessionSlide } from "../session/scenes.ts";
import { keepWidth, type SlidesSession, slideAt } from "../session/session.ts";

interface Address extends OnSlide {
  sourceId?: string;
  groupId?: string;
}

/** An op on the slide, the element or the child of a group that a request names. */
export function opOn({ slideIndex, sourceId, groupId }: Address, op: string, fields = {}): EditOp {
  const target = { slide: slideIndex, ...(sourceId !== undefined && { el: sourceId }) };
  return { op, target, ...(groupId && { group: groupId }), ...fields };
}

export function toEmu({ opened }: SlidesSession, { fitWidthPx }: AtWidth, pixels: number): number {
  return Math.round((pixels * opened.deck.size.cx) / fitWidthPx);
}

export function boxOf(session: SlidesSession, request: AtWidth & PixelBox): Box {
  const emu = (pixels: number) => toEmu(session, request, pixels);
  return { x: emu(request.xPx), y: emu(request.yPx), cx: emu(request.wPx), cy: emu(request.hPx) };
}

const toAngle = (degrees = 0) => Math.round(degrees * 60_000);

export function fillOf(fill: FillRequest): unknown {
  if (typeof fill !== "object" || !fill?.gradient) return fill;
  const { from, to, angleDeg, radial, center, ...given } = fill.gradient;
  const ends = [from, to].map((color, pos) => ({ pos, color }));
  const stops = given.stops?.length ? given.stops : ends;
  const path = given.path ?? (radial ? "circle" : undefined);
  if (!path) return { stops, angle: toAngle(angleDeg) };
  const fillTo = center && { l: center.x, t: center.y, r: 1 - center.x, b: 1 - center.y };
  return { stops, path, ...(fillTo && { fillTo }) };
}

export function strokeOf(stroke: StrokeRequest | null | undefined): unknown {
  if (!stroke) return stroke;
  const { widthPt, gradient, ...line } = stroke;
  return {
    ...line,
    widthEmu: Math.round(widthPt * EMU_PER_POINT),
    ...(gradient && { gradient: { stops: gradient.stops, angle: toAngle(gradient.angleDeg) } }),
  };
}

/** Applies a checked op to what a request names, and gives the scene of its slide. */
export function editSlide(
  session: SlidesSession,
  request: Address,
  op: string,
  fields?: object,
): Promise<Edited> | null {
  const record = checkedOp(session, opOn(request, op, fields));
  return record && renderSessionSlide(session, request.slideIndex);
}

/** Applies a checked op, and gives the scenes of all slides: from now on at the width given, if any. */
export function editDeck(session: SlidesSession, op: EditOp, fitWidthPx?: number) {
  if (!checkedOp(session, op)) return null;
  keepWidth(session, fitWidthPx);
  return renderAllSlides(session);
}

/** The scene of a slide with the id of one of its elements; null without either. */
export async function sceneWithId(
  session: SlidesSession,
  slideIndex: number,
  sourceId: string | undefined,
): Promise<EditedWithId> {
  const slide = sourceId && (await renderSessionSlide(session, slideIndex));
  return slide ? { slide, sourceId } : null;
}

/** Applies a checked op that makes an element. Scenes are made at the request's width from now on. */
export function insertElement(
  session: SlidesSession,
  { slideIndex, fitWidthPx }: OnSlide & AtWidth,
  op: string,
  fields: object,
): Promise<EditedWithId> {
  const record = checkedOp(session, opOn({ slideIndex }, op, fields));
  if (record) keepWidth(session, fitWidthPx);
  return sceneWithId(session, slideIndex, record?.created?.[0]);
}

/** The slide of a request, or all for -1; none when the deck lacks it. */
export function slidesMeant(session: SlidesSession, { slideIndex }: OnSlide): OnSlide[] {
  return [...session.opened.deck.slides.keys()]
    .filter(index => slideIndex === -1 || slideIndex === index)
    .map(index => ({ slideIndex: index }));
}

/** For ops after which their slide is read again: the reply names the element by its new id. */
export function editAndReadAgain(
  session: SlidesSession,
  { slideIndex, sourceId }: OnElement,
  ops: EditOp[],
  apply: typeof applyOpsChecked,
): Promise<EditedWithId> | null {
  const elements = () => slideAt(session, slideIndex)?.elements ?? [];
  const position = elements().findIndex(element => matchesElementRef(element, sourceId));
  if (!apply(session, { ops })) return null;
  return sceneWithId(session, slideIndex, elements()[position]?.id);
}

/** A box of this size in the middle of the slide. */
export function centredBox({ opened }: SlidesSession, width: number, height: number): Box {
  const { size } = opened.deck;
  const [cx, cy] = [Math.round(width), Math.round(height)];
  return { x: Math.round((size.cx - cx) / 2), y: Math.round((size.cy - cy) / 2), cx, cy };
}

/** The host's share of co-work: the way into a deck's room, and the ops that its page takes there. */

import type { AppliedOp, TypedIn } from "../../../bridge/records/slides.ts";
import { roomIdForPath } from "../../common/cowork-log.ts";
import { failedReply, worded } from "../../common/failures.ts";
import { isRecord } from "../../common/loose-values.ts";
import type { SlideModel } from "../../deck/model/index.ts";
import type { EditOp } from "../../deck/ops/index.ts";
import type { OpenedDeck } from "../../deck/reader/index.ts";
import { findChildByRef, findElementByRef, sharedKey, slideKey } from "../../deck/writers/index.ts";
import { localCoworkServer } from "../../work/cowork/local-server.ts";
import { roomToEnter } from "../../work/cowork/way-in.ts";
import { driveEntityOfPath } from "../../work/drive/index.ts";
import { tell, type ViewChannels } from "../channels.ts";
import { sessionEditorViews } from "../views.ts";
import type { SlidesSession } from "./session.ts";

export const coworkChannels = {
  async "slides:cowork-xin-phien"({ session }) {
    const path = session?.path;
    if (!path) return failedReply(worded("Tệp chưa lưu"));
    const entity = driveEntityOfPath(path);
    if (entity) {
      const room = await roomToEnter(entity);
      return room
        ? { ok: true, path, ...room }
        : failedReply(worded("Chưa kết nối máy chủ co-work"));
    }
    const server = await localCoworkServer();
    if (!server) return failedReply(worded("Bật Oskel trước khi mời"));
    const phong = roomIdForPath(path);
    return { ok: true, path, phong, token: server.tokenChoPhong(phong), port: server.port };
  },
} satisfies ViewChannels;

/**
 * Called before ops are applied, while all that they name is still there; gives the function that relays those which
 * were. On their way they name slides by their keys and elements by their numbers in the file: places and model ids
 * mean nothing, or something else, to a peer.
 */
export function prepareRelay(
  session: SlidesSession,
  ops: readonly EditOp[],
): (applied: readonly AppliedOp[]) => AppliedOp[] {
  const portable = new Map(Array.from(ops, op => [op, withSharedKeys(session, op)]));
  return applied => {
    const editors = sessionEditorViews(session);
    const relay = editors.find(({ page }) => page.id === session.wcId) ?? editors[0];
    const ops = applied.map(one => {
      const { target, ...op } = portable.get(one.op) ?? one.op;
      const slide = target?.part === undefined && one.slideId ? { slide: one.slideId } : {};
      return { ...one, op: target ? { ...op, target: { ...target, ...slide } } : op };
    });
    tell([relay], "slides:cowork-ops", ops);
    return ops;
  };
}

/** The fields of ops that name elements, and those that hold records with such fields. */
const naming = new Set(["el", "els", "group", "elementId", "targetId", "sourceId"]);
const holding = new Set(["target", "start", "end", "items"]);

/** An op that names slides and elements as on its way to peers. */
export function withSharedKeys({ opened, masterEdit }: SlidesSession, op: EditOp): EditOp {
  const { slide = op?.slideIndex, part } = op?.target ?? {};
  const keyOf = keysOn(part ? masterEdit?.slide : slideBy(opened, slide));
  const translate = (value: unknown): unknown => {
    if (Array.isArray(value)) return value.map(translate);
    if (!isRecord(value)) return value;
    const fields = Object.entries(value).map(([name, field]) => [
      name,
      naming.has(name) ? keyOf(field) : holding.has(name) ? translate(field) : field,
    ]);
    return Object.fromEntries(fields);
  };
  return translate(op) as EditOp;
}

/** The same place by keys that still name it when what was done here has been made again. */
export function sharedPlace({ opened }: SlidesSession, typedIn: TypedIn): TypedIn {
  const keyOf = keysOn(slideBy(opened, typedIn.slide));
  return { ...typedIn, el: keyOf(typedIn.el), group: keyOf(typedIn.group) };
}

const slideBy = ({ deck }: OpenedDeck, ref: unknown) =>
  deck.slides.find((one, index) => index === ref || slideKey(one) === ref);

/** Gives what names an element of a slide, or several, as peers know it. */
function keysOn(slide: SlideModel | undefined): <Ref>(ref: Ref) => Ref {
  const keyOf = (ref: unknown): unknown => {
    if (Array.isArray(ref)) return ref.map(keyOf);
    if (!slide || typeof ref !== "string") return ref;
    for (const among of [slide, ...slide.elements.filter(one => one.type === "group")]) {
      const element =
        "children" in among ? findChildByRef(among, ref) : findElementByRef(among, ref);
      if (element) return sharedKey(element, among) ?? ref;
    }
    return ref;
  };
  return keyOf as <Ref>(ref: Ref) => Ref;
}

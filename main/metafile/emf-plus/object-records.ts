import { Fields } from "../fields.ts";
import type { EmfPlusState } from "./context.ts";
import { parseEmfPlusObject } from "./objects/index.ts";

const continued = 0x8000;
const largestObject = 64 * 1024 ** 2;

/**
 * Defines an object. A large one comes in parts, each behind the size of the whole. It ends with a part that has
 * neither that size nor the mark, or when it is full: writers do both.
 */
export function takeObjectRecord(state: EmfPlusState, data: Fields, flags: number): void {
  if (flags & continued) {
    state.pending ??= begin(data, flags);
    append(state, data.from(4), false);
  } else if (state.pending && (state.pending.flags & 0xff) === (flags & 0xff)) {
    append(state, data, true);
  } else {
    define(state, data, flags);
  }
}

function begin(data: Fields, flags: number): EmfPlusState["pending"] {
  const total = data.size >= 4 ? data.u32(0) : 0;
  const isPossible = total > 0 && total <= Math.min(largestObject, data.beyond(0).size);
  return isPossible ? { flags, bytes: new Uint8Array(total), filled: 0 } : undefined;
}

function append(state: EmfPlusState, part: Fields, isLast: boolean): void {
  const { pending } = state;
  if (!pending) return;
  const piece = part.bytes(0, pending.bytes.length - pending.filled);
  pending.bytes.set(piece, pending.filled);
  pending.filled += piece.length;
  if (!isLast && pending.filled < pending.bytes.length) return;
  state.pending = undefined;
  define(state, Fields.of(pending.bytes), pending.flags);
}

/** An id keeps what it had when the new object cannot be read. */
function define({ objectTable }: EmfPlusState, data: Fields, flags: number): void {
  const object = parseEmfPlusObject((flags >> 8) & 0x7f, data);
  if (object) objectTable.set(flags & 0xff, object);
}

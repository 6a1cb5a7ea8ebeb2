/*
 * Cuts a font down to the characters of a text with HarfBuzz, which runs as WebAssembly. The
 * module is started on first use and shared by later calls. The font is copied into its memory,
 * subset there, and the result copied out again. What a call allocates there is registered on a
 * disposable stack, which frees it on return and on failure alike.
 */
import { readFile } from "node:fs/promises";
import { isTrueType } from "./sfnt.ts";

type Call = (...values: number[]) => number;
type Subsetter = { readonly memory: { readonly buffer: ArrayBuffer } } & Record<
  | "_initialize"
  | "malloc"
  | "free"
  | `hb_blob_${"create" | "destroy" | "get_length" | "get_data"}`
  | `hb_face_${"create" | "destroy" | "reference_blob"}`
  | `hb_set_${"add" | "clear" | "invert"}`
  | `hb_subset_input_${"create_or_fail" | "destroy" | "set" | "unicode_set"}`
  | "hb_subset_or_fail",
  Call
>;
/** Node has it, and its types come only with those of the browser. */
declare const WebAssembly: {
  instantiate(bytes: Uint8Array): Promise<{ instance: { exports: Subsetter } }>;
};

const HB_MEMORY_MODE_WRITABLE = 2;
const HB_SUBSET_SETS_LAYOUT_FEATURE_TAG = 6;
/** The list of a CFF font with one glyph is too short to be rewritten in its place. */
const filling = " .0";

/**
 * The promise is kept, not the module, so calls that overlap at the start share one instance.
 */
let subsetter: Promise<Subsetter> | undefined;

async function start(): Promise<Subsetter> {
  const file = new URL(import.meta.resolve("harfbuzzjs/dist/harfbuzz-subset.wasm"));
  const { exports } = (await WebAssembly.instantiate(await readFile(file))).instance;
  exports._initialize();
  return exports;
}

/** A programme cut down to the characters of a text, with all its layout features. */
export async function subsetFont(programme: Buffer, text: string): Promise<Buffer> {
  subsetter ??= start();
  const hb = await subsetter;
  // Releases in reverse order of adoption: the faces go before the blob, and the blob before the
  // memory it reads from.
  using held = new DisposableStack();

  const input = held.adopt(hb.hb_subset_input_create_or_fail(), hb.hb_subset_input_destroy);
  if (!input) throw new Error("hb_subset_input_create_or_fail failed");
  const features = hb.hb_subset_input_set(input, HB_SUBSET_SETS_LAYOUT_FEATURE_TAG);
  hb.hb_set_clear(features);
  // Inverting the emptied set selects every feature tag.
  hb.hb_set_invert(features);
  for (const character of isTrueType(programme) ? text : text + filling) {
    hb.hb_set_add(hb.hb_subset_input_unicode_set(input), character.codePointAt(0) ?? 0);
  }

  const copy = held.adopt(hb.malloc(programme.length), hb.free);
  if (!copy) throw new Error("hb_subset_or_fail failed (corrupt font?)");
  // The buffer is fetched after `malloc`, because memory that grows gets a new one and detaches
  // the old.
  new Uint8Array(hb.memory.buffer).set(programme, copy);
  const blob = hb.hb_blob_create(copy, programme.length, HB_MEMORY_MODE_WRITABLE, 0, 0);
  const face = hb.hb_face_create(held.adopt(blob, hb.hb_blob_destroy), 0);
  const subset = hb.hb_subset_or_fail(held.adopt(face, hb.hb_face_destroy), input);
  if (!subset) throw new Error("hb_subset_or_fail failed (corrupt font?)");

  const result = hb.hb_face_reference_blob(held.adopt(subset, hb.hb_face_destroy));
  const length = hb.hb_blob_get_length(held.adopt(result, hb.hb_blob_destroy));
  if (!length) throw new Error("hb-subset produced an empty font");
  const address = hb.hb_blob_get_data(result, 0);
  // `slice` copies, so the result outlives the HarfBuzz memory that is freed on return.
  return Buffer.from(hb.memory.buffer.slice(address, address + length));
}

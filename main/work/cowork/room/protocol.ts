/** What members may say to a room. A message that fits no kind is refused whole; unknown fields are dropped. */
import { z } from "zod";

/**
 * Handed to the server's own WebSocketServer as `maxPayload`: a frame above 16,777,216 bytes is
 * stopped there, before any parsing.
 */
export const MAX_FRAME_BYTES = 16 * 1024 ** 2;

/** In UTF-16 code units. */
const text = (least: number, most: number) =>
  z.string().refine(({ length }) => length >= least && length <= most);
const id = text(1, 64);
const name = text(1, 40);
const count = z.int().min(0);
/**
 * A document may be any JSON value or be left out; `forkBranch` then takes null.
 */
const value = z.unknown().optional();
/**
 * At least one step, so that each commit moves the version: base 5 with 3 steps makes version 8.
 */
const steps = z.array(z.unknown()).min(1).max(1000);
const range = z.object({ tu: count, den: count });
const ranges = z.array(range).max(50);
const parties = z
  .record(text(0, 40), text(0, 2000))
  .refine(record => Object.keys(record).length <= 10);
/**
 * T holds the literal itself, not just `string`; the union below tells its kinds apart by it, and
 * so does `Said`.
 */
const kind = <T extends string, Shape extends z.ZodRawShape>(t: T, shape: Shape) =>
  z.object({ t: z.literal(t), ...shape });

export const clientMessage = z.discriminatedUnion("t", [
  kind("vao", {
    phong: id,
    tu: count,
    token: z.string(),
    ten: name.optional(),
    cid: id.optional(),
  }),
  kind("steps", { base: count, steps, cid: id }),
  kind("base", { doc: value, tai: count }),
  kind("chat", {
    noiDung: text(1, 8000),
    vai: z.enum(["nguoi", "lenh", "pirro", "he-thong"]).optional(),
    id: text(8, 64).optional(),
    cid: id.optional(),
  }),
  kind("xin-luot", { id, khoi: ranges, cid: id }),
  kind("tra-luot", { id, tomTat: text(0, 500).optional(), cid: id }),
  kind("van-de", {
    id,
    luongId: id,
    canhTranh: parties,
    deXuat: text(1, 4000),
    khoi: ranges.nullable(),
    cid: id,
  }),
  kind("dong-thuan", { id }),
  kind("huy-van-de", { id }),
  kind("tro-ly", { bat: z.boolean() }),
  kind("hien-dien", { selection: range.optional() }),
  kind("fork", { ten: name, tai: count, doc: value }),
  kind("commit-nhanh", { ten: name, base: count, steps, cid: id }),
  kind("dong-nhanh", { ten: name }),
]);

/**
 * Inferred from the schema, so the check at run time and the type cannot drift apart. A new kind
 * also needs its case in `Room.handle`.
 */
export type RoomClientMessage = z.infer<typeof clientMessage>;
/** The message of one kind. */
export type Said<Kind extends RoomClientMessage["t"]> = Extract<RoomClientMessage, { t: Kind }>;

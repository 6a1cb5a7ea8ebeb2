/*
 * Turns a shape of arguments and a function into a method of the site. The raw arguments go
 * through the form before the function sees them, so it can rely on their types, and the `writes`
 * mark tells the site whether to store its data afterwards. The refusals and the lookup by name
 * are shared by the methods.
 */
import { z } from "zod";
import { Refusal, valid } from "../json-server.ts";
import type { Organisation, Person } from "./records.ts";

export interface Caller {
  readonly org: Organisation;
  readonly me: Person;
}

export interface Method {
  readonly writes: boolean;
  run(caller: Caller, args: unknown): unknown;
}

const method =
  (writes: boolean) =>
  <S extends z.ZodRawShape>(
    shape: S,
    run: (caller: Caller, args: z.infer<z.ZodObject<S>>) => unknown,
  ): Method => {
    const form = z.object(shape);
    return { writes, run: (caller, args) => run(caller, valid(form, args)) };
  };

/** A method with the form of its arguments; the site is stored after one that writes. */
export const reads = method(false);
export const writes = method(true);

export const flag = z.literal([0, 1]);
/**
 * Trimmed before it is measured, so text of spaces alone is refused.
 */
export const words = (most: number) => z.string().trim().min(1).max(most);

export const invalid = (message: string) => new Refusal(417, "ValidationError", message);
export const forbidden = (message: string) => new Refusal(403, "PermissionError", message);

/** The record of this name. */
export function named<T extends { name: string }>(records: readonly T[], name: string): T {
  const record = records.find(each => each.name === name);
  if (!record) throw new Refusal(404, "DoesNotExistError", `Không tìm thấy ${name}.`);
  return record;
}

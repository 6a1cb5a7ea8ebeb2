import type { Uncomputed } from "../../../main/workbook/records/index.ts";

/** Thrown where a formula cannot be worked out here, though another program may well do it. */
export class Uncomputable extends Error {
  readonly reason: Uncomputed;

  constructor(reason: Uncomputed) {
    super(reason);
    this.reason = reason;
  }
}

/*
 * Ties each reason for a failed decryption to a message and a failure code; the table's keys are
 * also the reason type, so a new row is enough to add a reason.
 */
import { Failure, type FailureCode } from "../failures.ts";

const refusals = {
  "wrong-password": ["The password is not correct.", "WANTS_PASSWORD"],
  unsupported: ["The file is encrypted in a way that cannot be read here.", "WANTS_PASSWORD"],
  damaged: ["The encrypted file is damaged.", "DAMAGED"],
} as const satisfies Record<string, readonly [message: string, FailureCode]>;

export type DecryptReason = keyof typeof refusals;

export class OfficeDecryptError extends Failure {
  override readonly name = "OfficeDecryptError";
  readonly reason: DecryptReason;
  constructor(reason: DecryptReason) {
    const [message, code] = refusals[reason];
    super(code, message);
    this.reason = reason;
  }
}

const messages = {
  "wrong-password": "The password is not correct.",
  unsupported: "The file is encrypted in a way that cannot be read here.",
  damaged: "The encrypted file is damaged.",
} as const;

export type DecryptReason = keyof typeof messages;

export class OfficeDecryptError extends Error {
  override readonly name = "OfficeDecryptError";
  readonly reason: DecryptReason;
  constructor(reason: DecryptReason) {
    super(messages[reason]);
    this.reason = reason;
  }
}

export interface ClipboardContent {
  readonly png?: Uint8Array | undefined;
  readonly html?: string | undefined;
  readonly text?: string | undefined;
}

/** The clipboard, pictures and screens need an open window, and reject without one. */
export interface Clipboard {
  write(content: ClipboardContent): Promise<void>;
  /** Replaces the whole clipboard with bytes under a format name of our own, and with what other programs read beside it. */
  writeFormat(format: string, bytes: Uint8Array, beside?: ClipboardContent): Promise<void>;
  /** Media types and our own names; "image/png" tells a picture. */
  formats(): Promise<string[]>;
  readPng(): Promise<Uint8Array | undefined>;
  readText(): Promise<string>;
  readFormat(format: string): Promise<Uint8Array | undefined>;
}

export interface Picture {
  readonly width: number;
  readonly height: number;
  png(): Promise<Uint8Array>;
  /** In proportion. */
  resize(width: number): Promise<Picture>;
}

export interface Images {
  /** The bytes or the path of a PNG, JPEG, GIF, WebP or BMP; undefined when it cannot be decoded. */
  decode(source: Uint8Array | string): Promise<Picture | undefined>;
  /** A PNG of at most the given size, of a picture or a video; undefined for other files. */
  thumbnail(path: string, width: number, height: number): Promise<Uint8Array | undefined>;
}

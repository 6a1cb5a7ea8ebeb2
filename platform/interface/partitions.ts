import type { Signal } from "../signal.ts";
import type { Page } from "./pages.ts";

export interface SchemeRequest {
  readonly method: string;
  /** As the page wrote it: letter case kept, no slash added. */
  readonly address: string;
  readonly headers: Readonly<Record<string, string>>;
  /** The page that asks; none for what is printed without one. */
  readonly page?: Page | undefined;
}

export interface SchemeReply {
  readonly status: number;
  readonly headers?: Readonly<Record<string, string>>;
  /** Read as the page pulls; cancelled when the page stops. */
  readonly body?: Uint8Array | ReadableStream<Uint8Array>;
}

export interface Schemes {
  /** During load. `privileged`: standard addresses, usable by the page's `fetch`, read across origins. */
  declare(scheme: string, options: { readonly privileged: boolean }): void;
  handle(scheme: string, handler: (request: SchemeRequest) => Promise<SchemeReply>): void;
  /** A file as a streamed reply whose type follows its extension. */
  file(path: string): Promise<SchemeReply>;
}

/** Details of a media request as the browser gives them; their shape tells camera from screen. */
export type PermissionDetails = unknown;

export type PermissionRule = (
  page: Page | undefined,
  permission: string,
  details: PermissionDetails,
) => boolean;

export interface Partition {
  /** "" for the default one. */
  readonly name: string;
  readonly storagePath: string | undefined;
  userAgent: string;
  /** Judges requests and checks alike. */
  setPermissionRule(rule: PermissionRule): void;
  /**
   * Like `fetch`, with this partition's cookies, which are kept on disk. From `ready` on, every `fetch` of the process
   * trusts the system's certificates and takes its proxy, unless a script (PAC) chooses that. Failures are Node's.
   */
  fetch(address: string, init?: RequestInit): Promise<Response>;
  readonly spellChecker: {
    languages(): readonly string[];
    use(languages: readonly string[]): void;
    disable(): void;
  };
}

export interface Partitions {
  readonly default: Partition;
  byName(name: string): Partition;
  /** For each new partition except the default one. */
  readonly created: Signal<Partition>;
}

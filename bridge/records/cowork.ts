declare module "../define.ts" {
  interface Requests {
    /** Whether the user was invited to the file at this path. */
    "cowork:co-moi": (path: string) => { vao: boolean };
    "lich-su-tep:mo": (
      path: string,
      document?: unknown,
    ) => { ok: true; version: number } | { ok: false };
    "lich-su-tep:doc": (path: string) => { snap: unknown; log: unknown[] } | null;
  }
}

export type {};

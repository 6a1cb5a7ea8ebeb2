export type DeepLinkTarget =
  | { kind: "conversation"; id: string }
  | { kind: "library"; scope: string; entity?: string }
  | { kind: "app"; appId: string }
  | { kind: "unknown"; raw: string };

export type ThemeMode = "light" | "dark" | "system";
export interface AppearanceState {
  cheDo: ThemeMode;
  hien: "light" | "dark";
  avatar?: string | null;
}

export interface UpdateCheckResult {
  trangThai: "loi" | "chua-cau-hinh" | "moi-nhat" | "co-ban-moi";
  phienBan: string;
  phienMoi?: string;
  ghiChu?: string;
  url?: string;
  sha256?: string;
  size?: number;
  message?: string;
}
export type UpdateBanner =
  | { trang: "an" }
  | { trang: "dang-tai"; phanTram: number; phienMoi: string }
  | { trang: "cho-mo-lai"; phienMoi: string }
  | { trang: "loi"; message: string };

/** An invitation as the gateway gives it. */
export type CoworkInvite = Record<string, unknown>;

declare module "../define.ts" {
  interface Requests {
    /** "conversations.json", the JSON text of a `ConversationCache`, as it lies on the disk. */
    "cache:read": () => Uint8Array | null;
    "cache:write": (file: Uint8Array) => void;
    /** What was typed and has not reached its server, in the page's own form; null when there is none. */
    "unsent:read": () => unknown;
    "unsent:write": (work: unknown) => void;
    "open:external": (url: string) => { ok: boolean };
    "site:partition": () => string | null;
    "notify:toast": (toast: { title: string; body: string }) => void;
    "window:minimize": () => void;
    "window:maximize": () => void;
    "window:close": () => void;
    "window:isMaximized": () => boolean;
    /** Opens the application menu at a place in the page. */
    "window:menu": (x: number, y: number) => void;
    "files:pending-telvo": () => boolean;
    "files:pending-zunda": () => boolean;
    "deeplink:pending": () => DeepLinkTarget | null;
    "parlo:mo": (lang?: string) => { ok: true };
    "cowork:loi-moi": () => { ok: boolean; moi: CoworkInvite[] };
    "cowork:bo-moi": (inviteId: string) => { ok: boolean };
    "app:get-language": () => string;
    "app:get-theme": () => "light" | "dark";
    "giao-dien:doc": () => AppearanceState;
    "giao-dien:dat": (cheDo: ThemeMode) => AppearanceState;
    "giao-dien:avatar": () => string | null;
    "giao-dien:chon-avatar": () => string | null;
    "giao-dien:cap-nhat": () => UpdateCheckResult;
    "giao-dien:tai-ban": () => { trangThai: "ok" } | { trangThai: "loi"; message: string };
    "giao-dien:trang-cap-nhat": () => UpdateBanner;
  }
  interface Sends {
    /** The user has chosen it for this window. The documents that open from now on speak it too. */
    "app:use-language": (language: "vi" | "en") => void;
  }
  interface Events {
    "route:settings": () => void;
    "route:telvo": () => void;
    "route:zunda": () => void;
    deeplink: (target: DeepLinkTarget) => void;
    "zunda:presenting": (presenting: boolean) => void;
    "giao-dien:cap-nhat-trang": (banner: UpdateBanner) => void;
    "giao-dien:cap-nhat-tien-do": (percent: number) => void;
  }
}

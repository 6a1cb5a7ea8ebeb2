import type { SessionKind } from "../../bridge/records/index.ts";
import type { Language } from "../i18n/index.ts";
import { trayAppIds } from "../store/index.ts";

export const brandConfig = {
  productName: "Tavri",
  /** Scheme of the links that hand something to the Telvo office app. */
  telvoProtocol: "telvo",
  telvoDownloadUrl: "https://www.korvo.example/telvo",
};

export interface CatalogueApp {
  appId: string;
  titleVi: string;
  titleEn: string;
  kind: "webview" | "deeplink" | "window";
  /** For a web view its address, or its path on the signed-in site. */
  urlOrScheme: string;
  comingSoon: boolean;
  /** A letter and its background, for an app without a logo. */
  mark: string;
  accent: string;
}

type Row = [
  appId: string,
  titleVi: string,
  titleEn: string,
  kind: CatalogueApp["kind"],
  urlOrScheme: string,
  comingSoon: boolean,
  mark?: string,
  accent?: string,
];

const rows: Row[] = [
  ["drive", "KORVO Drive", "KORVO Drive", "webview", "https://drive.korvo.example/drive", false],
  ["telvo", "Telvo", "Telvo", "deeplink", "telvo://", false],
  ["zunda", "Zunda", "Zunda", "deeplink", "", false],
  ["rilla", "Fennik", "Fennik", "webview", "/app/rilla-task", true],
  ["learn", "KORVO Learn", "KORVO Learn", "webview", "/learn", false],
  ["tkb", "Thời khóa biểu", "Timetable", "webview", "/tkb", true, "T", "#64748b"],
  ["dashboard", "Bảng điều khiển", "Dashboard", "webview", "/dashboard", true, "B", "#0f766e"],
  ["admin", "Quản trị hệ thống", "Administration", "webview", "/app", false, "Q", "#475569"],
  ["parlo", "Parlo", "Parlo", "window", "", false],
];

/** The maker's apps that the page knows. */
const appCatalogue: readonly CatalogueApp[] = rows.map(
  ([appId, titleVi, titleEn, kind, urlOrScheme, comingSoon, mark = "", accent = ""]) => ({
    appId,
    titleVi,
    titleEn,
    kind,
    urlOrScheme,
    comingSoon,
    mark,
    accent,
  }),
);

export function findCatalogueApp(appId: string): CatalogueApp | undefined {
  return appCatalogue.find(app => app.appId === appId);
}

/** The apps that the tray can show, in its order. */
export function trayApps(): CatalogueApp[] {
  return trayAppIds.flatMap(id => findCatalogueApp(id) ?? []);
}

export function appTitle(app: CatalogueApp, lang: Language): string {
  return lang === "en" ? app.titleEn : app.titleVi;
}

/** The web address of an app, or none when it has no page or nobody is signed in to its site. */
export function appWebviewUrl(app: CatalogueApp, siteUrl: string): string | undefined {
  if (app.kind !== "webview") return undefined;
  if (/^https?:\/\//i.test(app.urlOrScheme)) return app.urlOrScheme;
  const site = siteUrl.replace(/\/+$/, "");
  return site ? `${site}/${app.urlOrScheme.replace(/^\//, "")}` : undefined;
}

/** Accounts of the account server hold no sign-in to the sites: their pages open in the browser instead. */
export function canEmbedApp(
  url: string | undefined,
  sessionKind: SessionKind | null | undefined,
  comingSoon: boolean,
): boolean {
  return !!url && !comingSoon && sessionKind !== "demo" && sessionKind !== "korvo-session";
}

import { fixedAddresses } from "./fixed-addresses.ts";

/** What the product is called, how it looks at its plainest, and where its services answer. */
export const brand = {
  company: "Korvo",
  id: "tavri",
  productName: "Tavri",
  taglineVi: "Phát triển bởi Korvo",
  taglineEn: "Built by Korvo",
  appId: "example.korvo.tavri",
  /** Scheme of links into the application. */
  protocol: "tavri",
  /** Scheme that hands a document to the Telvo office app. */
  telvoProtocol: "telvo",
  telvoDownloadUrl: "https://www.korvo.example/telvo",
  gatewayUrl: "https://gateway.korvo.example",
  accountUrl: "https://account.korvo.example",
  get learnApiUrl() {
    return fixedAddresses.learn;
  },
  driveSite: "https://drive.korvo.example",
  updateFeed: "https://www.korvo.example/tavri/",
  homepage: "https://www.korvo.example/tavri",
  supportUrl: "https://www.korvo.example/tavri/ho-tro",
  userAgentPrefix: "Tavri",
  colors: {
    canvas: "#ffffff",
    sidebar: "#f6f6f6",
    sidebarMuted: "#6b6b6b",
    accent: "#007aff",
    accentSoft: "#eff6ff",
    text: "#1f2937",
    muted: "#6b7280",
    card: "#ffffff",
    line: "#e5e7eb",
    danger: "#e81123",
  },
  models: [
    { alias: "pirro", labelVi: "Pirro", labelEn: "Pirro" },
    { alias: "pirro-pro", labelVi: "Pirro Pro", labelEn: "Pirro Pro" },
  ],
  defaultModelAlias: "pirro",
} as const;

type Environment = Readonly<Record<string, string | undefined>>;

/** The first setting that is not blank, without trailing slashes. */
function address(...candidates: (string | undefined)[]): string {
  const chosen = candidates.find(candidate => candidate?.trim()) ?? "";
  return chosen.trim().replace(/\/+$/, "");
}

/** Base address of the assistant gateway. Read anew at each use, like the two below. */
export function gatewayBaseUrl(environment: Environment = process.env): string {
  return address(environment.TAVRI_GATEWAY_URL, environment.DUNMO_GATEWAY_URL, brand.gatewayUrl);
}

/** Base address of the account server. */
export function accountUrl(environment: Environment = process.env): string {
  return address(environment.TAVRI_ACCOUNT_URL, brand.accountUrl);
}

/** Base address of the Drive site. */
export function driveSiteUrl(environment: Environment = process.env): string {
  return address(environment.TAVRI_DRIVE_URL, brand.driveSite);
}

/** Base address of the notes site, which lives with Drive unless a setting names another. */
export function notesSiteUrl(environment: Environment = process.env): string {
  return address(environment.TAVRI_FENNIK_URL, driveSiteUrl(environment));
}

/** How the application names itself to the maker's services. */
export function userAgentFor(version: string): string {
  return `${brand.userAgentPrefix}/${version}`;
}

/** The maker's apps: what the page knows of them, their logos, and the dialogs about them. */
export { AppLogo, Logo } from "./app-logo.tsx";
export { AppWindow } from "./app-window.tsx";
export { AppsDialog } from "./apps-dialog.tsx";
export {
  appCatalogue,
  appTitle,
  appWebviewUrl,
  brandConfig,
  type CatalogueApp,
  canEmbedApp,
  findCatalogueApp,
  trayApps,
} from "./catalogue.ts";
export { type TelvoLinks, telvoNewLink, telvoOpenLink, useTelvoLinks } from "./telvo-links.ts";
export { TelvoMissingDialog } from "./telvo-missing-dialog.tsx";

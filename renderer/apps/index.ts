/** The maker's apps: what the page knows of them, their logos, and the dialogs about them. */
export { AppLogo, Logo } from "./app-logo.tsx";
export { AppWindow } from "./app-window.tsx";
export { AppsDialog } from "./apps-dialog.tsx";
export { appTitle, brandConfig, trayApps } from "./catalogue.ts";
export { useTelvoLinks } from "./telvo-links.ts";
export { TelvoMissingDialog } from "./telvo-missing-dialog.tsx";

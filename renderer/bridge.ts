import type { MainBridge } from "../bridge/main.ts";

/** The main process as this page reaches it; nothing when the page is opened outside the application. */
export const tavri = () => (globalThis as { tavri?: MainBridge }).tavri;

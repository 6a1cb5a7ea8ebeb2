/** The xlsx sidecar as the application sees it; the program itself is `services/xlsx-sidecar`. */
export { XlsxSidecarClient } from "./client.ts";
export { resolveSidecarPath } from "./path.ts";
export * from "./protocol.ts";

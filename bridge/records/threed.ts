import type { FailedReply } from "../../main/common/failures.ts";
import type { CatalogItem, CatalogPage, CatalogQuery } from "../../main/threed/catalog/records.ts";
import type { SaveTarget } from "./document-page.ts";

/** What went well, or the host's fixed text of what did not. */
export type ThreedReply<T> = ({ ok: true } & T) | FailedReply;
/** The same for what the user can give up. */
export type ThreedOutcome<T> = ThreedReply<T> | { ok: true; canceled: true };

export type ModelFormat = "glb" | "gltf" | "obj" | "stl" | "ply";

export interface ThreedSaveRequest {
  mode: "save" | "saveAs";
  /** The project's archive. */
  bytes: Uint8Array;
  /** For the dialog, without extension. */
  suggestedName?: string;
  /** A chosen place, with the file's name there. */
  dich?: SaveTarget;
  tenLuu?: string;
}

export interface ThreedExportRequest {
  format: "glb" | "stl" | "png";
  suggestedName: string | undefined;
  bytes: Uint8Array;
}

/** A model with the files that it refers to, its own first. */
export interface ImportedModel {
  name: string;
  format: ModelFormat;
  entryPoint: string;
  files: { path: string; bytes: Uint8Array; sha256: string }[];
  totalBytes: number;
  vertexCount: number;
  /** Pictures of its surfaces that could not come along. */
  missingPictures?: string[];
}

export interface CatalogDownloadRequest {
  requestId: string;
  itemId: string;
  assetId: string;
}

export interface CatalogDownloadProgress {
  requestId: string;
  loadedBytes: number;
  totalBytes: number;
}

export interface OrganProgress {
  organId: string;
  state: "start" | "done" | "error";
  loadedBytes: number;
  totalBytes: number;
  error?: string;
}

/** `sha256` is "shipped" for a model that came with the application. */
export interface AvailableOrgan {
  sha256: string;
  byteSize: number;
}

export type OrganEnsureResult = ThreedReply<
  AvailableOrgan & { organId: string; url: string; cached: boolean }
>;

declare module "../define.ts" {
  interface Requests {
    "3d-view:consume-pending": () => string | null;
    "3d-view:open-project": () => ThreedOutcome<{ path: string; bytes: Uint8Array }>;
    "3d-view:read-project": (request: {
      path: string;
    }) => ThreedReply<{ path: string; bytes: Uint8Array }>;
    "3d-view:save-project": (request: ThreedSaveRequest) => ThreedOutcome<{ path: string }>;
    "3d-view:export-project": (request: ThreedExportRequest) => ThreedOutcome<{ path: string }>;
    "3d-view:import-local-model": (request: {
      formats?: ModelFormat[];
    }) => ThreedOutcome<ImportedModel>;
    "3d-view:catalog-list": (query: CatalogQuery) => ThreedReply<CatalogPage>;
    "3d-view:catalog-item": (request: { itemId: string }) => ThreedReply<{ item: CatalogItem }>;
    "3d-view:catalog-download": (
      request: CatalogDownloadRequest,
    ) => ThreedOutcome<{ verifiedAssetId: string; sha256: string }>;
    "3d-view:resolve-asset-url": (request: {
      verifiedAssetId: string;
    }) => ThreedReply<{ url: string }>;
    "3d-view:hra-catalog": () => { ok: true; cached: Record<string, AvailableOrgan> };
    "3d-view:hra-ensure": (request: { organId: string }) => OrganEnsureResult;
    "3d-view:hra-prefetch": (
      request: { sex: "female" | "male" } | { organIds: string[] },
    ) => ThreedReply<{ queued: string[] }>;
  }
  interface Sends {
    "3d-view:close-project": () => void;
    "3d-view:dirty-changed": (dirty: boolean) => void;
    "3d-view:presenting-changed": (presenting: boolean) => void;
    "3d-view:save-request-result": (saved: boolean) => void;
    "3d-view:catalog-download-cancel": (requestId: string) => void;
    /** Reserved: nobody listens to these. */
    "3d-view:export-result": () => void;
    "3d-view:pirro-command-result": () => void;
  }
  interface Events {
    "3d-view:file-renamed": (path: string) => void;
    "3d-view:catalog-download-progress": (progress: CatalogDownloadProgress) => void;
    "3d-view:hra-progress": (progress: OrganProgress) => void;
    /** Reserved: nobody sends these. */
    "3d-view:save-request": () => void;
    "3d-view:export-request": () => void;
    "3d-view:pirro-command": () => void;
    "app:language-changed": () => void;
    "app:theme-changed": () => void;
  }
}

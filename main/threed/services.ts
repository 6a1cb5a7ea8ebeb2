/*
 * Builds the services behind the 3D module once and hands out the same set afterwards. The cache
 * is the middle of it: the downloader and the organ store are both given it, and asset requests
 * are served from it and from the shipped folder. A page first asks for the address of an asset by
 * its digest, and gets one only if the cache has an entry.
 */
import { join } from "node:path";
import { z } from "zod";
import type { ThreedReply } from "../../bridge/records/threed.ts";
import { platform } from "../../platform/current.ts";
import type { Page, SchemeRequest } from "../../platform/index.ts";
import { authHeaders, readSession } from "../common/session.ts";
import { serveAsset } from "./asset-scheme.ts";
import { cachedAssetUrl, VerifiedAssetCache } from "./cache/index.ts";
import { CatalogClient } from "./catalog/client.ts";
import { CatalogAssetDownloader } from "./catalog/downloader.ts";
import { digest } from "./catalog/records.ts";
import { createModel3dTransport } from "./catalog/transport.ts";
import { ReferenceOrganStore } from "./organs/store.ts";

const assetRequest = z.strictObject({ verifiedAssetId: digest });

let made: ReturnType<typeof makeServices> | undefined;

/** The one cache of a run, and what fills and serves it. */
export function assetServices() {
  made ??= makeServices();
  return made;
}

function makeServices() {
  const { app } = platform;
  const cache = new VerifiedAssetCache({ root: join(app.folder("userData"), "3d-cache") });
  const shippedDirectory = join(app.folder("resources"), "modules", "3d-view", "hra");
  // A function and not a value, so that the session is read at each call; without an access token
  // no headers are added.
  const authorization = () => {
    const session = readSession();
    return session?.accessToken ? authHeaders(session) : {};
  };
  const catalog = new CatalogClient(
    createModel3dTransport({ packaged: app.packaged, authorization }),
  );
  // Shared by all pages: the organ store reports through this variable, so a second page that asks
  // takes over progress already under way.
  let progressTarget: Page | undefined;
  const organs = new ReferenceOrganStore(cache, shippedDirectory, progress =>
    progressTarget?.send("3d-view:hra-progress", progress),
  );
  return {
    catalog,
    organs,
    downloader: new CatalogAssetDownloader(cache, catalog),
    serve: (request: SchemeRequest) => serveAsset(cache, shippedDirectory, request),
    /** The page that asked last hears of every organ's progress. */
    organsFor(page: Page): ReferenceOrganStore {
      progressTarget = page;
      return organs;
    },
    async resolveAssetUrl(request: unknown): Promise<ThreedReply<{ url: string }>> {
      const hash = assetRequest.safeParse(request).data?.verifiedAssetId;
      if (!hash) return { ok: false, error: "Invalid verified asset request." };
      // A cache that fails is treated like one without the entry.
      const entry = await cache.get(hash).catch(() => null);
      return entry
        ? { ok: true, url: cachedAssetUrl(hash) }
        : { ok: false, error: "Verified asset is unavailable.", code: "DOWNLOAD_FAILED" };
    },
  };
}

import { platform } from "../../platform/current.ts";
import { userAgentFor } from "../common/brand.ts";

const SHARED = "persist:tavri-site";

/** The storage partition of a site's web views: one for each host, so that sites share no cookies. */
export function partitionForSite(siteUrl: string): string {
  const host = URL.parse(siteUrl)?.host;
  return host ? `${SHARED}:${host}` : SHARED;
}

/** Like `partitionForSite`, after making sure that the site can tell the application by its user agent. */
export function sitePartitionWithUserAgent(siteUrl: string): string {
  const name = partitionForSite(siteUrl);
  const partition = platform.partitions.byName(name);
  const product = userAgentFor(platform.app.version);
  if (!partition.userAgent.includes(product)) partition.userAgent += ` ${product}`;
  return name;
}

/*
 * Checks how a site's address becomes a partition name and how its user agent is extended.
 */
import { expect, test } from "vitest";
import { usePlatform } from "../../platform/current.ts";
import { memoryPlatform } from "../../platform/memory/index.ts";
import { partitionForSite, sitePartitionWithUserAgent } from "./sites.ts";

// Parsing lowercases the host, keeps port 8443 and drops the path.
test.each([
  ["https://Truong.Example:8443/app", "persist:tavri-site:truong.example:8443"],
  ["not an address", "persist:tavri-site"],
])("the partition of %s", (site, partition) => {
  expect(partitionForSite(site)).toBe(partition);
});

test("a site hears the product's name once", () => {
  const platform = memoryPlatform();
  usePlatform(platform);
  const name = sitePartitionWithUserAgent("https://a.example");
  // The second call finds the product already there and adds nothing.
  sitePartitionWithUserAgent("https://a.example");
  expect(platform.partitions.byName(name).userAgent).toBe("Mozilla/5.0 Tavri/2.3.16");
});

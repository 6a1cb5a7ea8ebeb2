/*
 * Checks how the catalogue turns an app and a site into an address, which sessions may embed it,
 * and how links to Telvo are written.
 */
import { expect, it } from "vitest";
import { brand } from "../../main/common/brand.ts";
import { appWebviewUrl, brandConfig, canEmbedApp, findCatalogueApp } from "./catalogue.ts";
import { telvoNewLink, telvoOpenLink } from "./telvo-links.ts";

// `drive` has a full address and ignores the site, `learn` is joined to it with one slash or has
// no address without it, and `telvo` is no web page.
it.each([
  ["drive", "https://school.example", `${brand.driveSite}/drive`],
  ["learn", "https://school.example//", "https://school.example/learn"],
  ["learn", "", undefined],
  ["telvo", "https://school.example", undefined],
])("finds the page of %s on the site %j", (appId, site, url) => {
  const app = findCatalogueApp(appId);
  expect(app && appWebviewUrl(app, site)).toBe(url);
});

it("embeds pages only for sessions of the site itself", () => {
  const url = "https://school.example/learn";
  expect(canEmbedApp(url, null, false)).toBe(true);
  expect(canEmbedApp(url, "korvo-session", false)).toBe(false);
  expect(canEmbedApp(url, null, true)).toBe(false);
  expect(canEmbedApp(undefined, null, false)).toBe(false);
});

it("keeps what it hands to Telvo apart from the link around it", () => {
  // The page holds its own copy of these values, and this fails when the two differ.
  expect(brandConfig).toMatchObject({
    productName: brand.productName,
    telvoProtocol: brand.telvoProtocol,
    telvoDownloadUrl: brand.telvoDownloadUrl,
  });
  // Unescaped, the ampersand in the file name would end `entity` early.
  expect(telvoOpenLink("https://a.example/?x=1", "/home/Bài & tập.docx")).toBe(
    "telvo://open?site=https%3A%2F%2Fa.example%2F%3Fx%3D1&entity=%2Fhome%2FB%C3%A0i%20%26%20t%E1%BA%ADp.docx",
  );
  expect(telvoNewLink("docs")).toBe("telvo://new?kind=docs");
  expect(telvoNewLink("docs", "a&b")).toBe("telvo://new?kind=docs&handoff=a%26b");
});

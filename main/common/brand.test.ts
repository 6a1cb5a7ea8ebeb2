/*
 * Settings are passed in, so the machine's own environment cannot change which address wins: the
 * first that is not blank, trimmed of spaces and trailing slashes.
 */
import { expect, test } from "vitest";
import { accountUrl, brand, gatewayBaseUrl } from "./brand.ts";

test.each([
  [{ TAVRI_GATEWAY_URL: " http://a/ ", DUNMO_GATEWAY_URL: "http://b" }, "http://a"],
  [{ TAVRI_GATEWAY_URL: "  ", DUNMO_GATEWAY_URL: "http://b//" }, "http://b"],
  [{}, brand.gatewayUrl],
])("the gateway's address from %o", (environment, expected) => {
  expect(gatewayBaseUrl(environment)).toBe(expected);
});

test("the account server is never taken for the gateway", () => {
  expect(accountUrl({ TAVRI_GATEWAY_URL: "http://a" })).toBe(brand.accountUrl);
});

/**
 * Addresses that no setting of the user changes. Development runs and tests point them at servers on this
 * computer before anything asks for them.
 */
export const fixedAddresses = {
  /** Answers the chat when the gateway cannot be reached. */
  completions: "https://api.korvo.example/v1/chat/completions",
  /** Sends parents the codes by which a teacher adds their child to a class. */
  learn: "https://learn.korvo.example",
  /** The maker's web domain. */
  makerDomain: "korvo.example",
  /** The host of the organ models, and the one certificate to trust there in place of the system's. */
  atlas: { host: "cdn.atlas.example" } as { host: string; certificate?: string },
  /** Hosts that installers may come from, over HTTPS only. */
  downloadHosts: ["download.korvo.example", "cdn.korvo.example"] as readonly string[],
};

/** Points fixed addresses elsewhere. Only unpackaged runs may call it. */
export function redirectFixedAddresses(addresses: Partial<typeof fixedAddresses>): void {
  Object.assign(fixedAddresses, addresses);
}

import { BlockList, isIP } from "node:net";

/** This computer, its networks, and what is no single public host. */
const BLOCKED_ADDRESS_RANGES = [
  "0.0.0.0/8",
  "10.0.0.0/8",
  "100.64.0.0/10",
  "127.0.0.0/8",
  "169.254.0.0/16",
  "172.16.0.0/12",
  "192.0.0.0/24",
  "192.168.0.0/16",
  "198.18.0.0/15",
  "224.0.0.0/4",
  "240.0.0.0/4",
  // Holds :: and ::1 too.
  "::/96",
  // These lead on to IPv4 addresses, of any network.
  "64:ff9b::/96",
  "64:ff9b:1::/48",
  "2001::/32",
  "2002::/16",
  "fc00::/7",
  "fe80::/10",
  "fec0::/10",
  "ff00::/8",
];

const blocked = new BlockList();
for (const range of BLOCKED_ADDRESS_RANGES) {
  const [network = "", prefix] = range.split("/");
  blocked.addSubnet(network, Number(prefix), network.includes(":") ? "ipv6" : "ipv4");
}

/** Whether a page may not make the application connect to this address. Text that is no IP address counts as blocked. */
export function isBlockedAddress(address: string): boolean {
  const family = isIP(address);
  // An address with a zone ("fe80::1%eth0") belongs to one network of this computer.
  if (!family || address.includes("%")) return true;
  // IPv4 addresses written as IPv6 ("::ffff:10.0.0.1") are judged by the IPv4 ranges.
  return blocked.check(address, family === 6 ? "ipv6" : "ipv4");
}

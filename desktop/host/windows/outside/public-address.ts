// Outside pages reach the public internet and nothing else: not this PC, not the operator's home network. Only the one
// address there that the operator has typed is let through.

import { type LookupAddress, lookup } from "node:dns";
import { lookup as lookupAny } from "node:dns/promises";
import { BlockList, isIP, isIPv6, type LookupFunction } from "node:net";
import { networkInterfaces } from "node:os";

const closed = new BlockList();
for (const range of [
  "0.0.0.0/8",
  "10.0.0.0/8",
  "100.64.0.0/10",
  "127.0.0.0/8",
  "169.254.0.0/16",
  "172.16.0.0/12",
  "192.0.0.0/24",
  "192.0.2.0/24",
  "192.88.99.0/24",
  "192.168.0.0/16",
  "198.18.0.0/15",
  "198.51.100.0/24",
  "203.0.113.0/24",
  "224.0.0.0/3",
]) {
  const [network, length] = range.split("/");
  closed.addSubnet(network!, Number(length), "ipv4");
}
// These carry an IPv4 address inside, which may be any of the above.
closed.addSubnet("2001::", 32, "ipv6");
closed.addSubnet("2002::", 16, "ipv6");
closed.addSubnet("2001:db8::", 32, "ipv6");
const openIPv6 = new BlockList();
openIPv6.addSubnet("2000::", 3, "ipv6");

export function isPublicAddress(ip: string): boolean {
  const family = isIPv6(ip) ? "ipv6" : "ipv4";
  if (isIP(ip) === 0 || closed.check(ip, family)) return false;
  if (family === "ipv6" && !openIPv6.check(ip, "ipv6")) return false;
  // A program that listens to everybody on this PC is still none of a web page's business.
  return !Object.values(networkInterfaces()).some((own) => own?.some(({ address }) => address === ip));
}

class BlockedAddress extends Error {}

/** Finds a name's addresses for a connection, and only public ones: what was checked is what gets connected to. */
export const publicLookup: LookupFunction = (name, options, callback) => {
  lookup(name, { ...options, all: true }, (error, found) => {
    const open = error ? [] : found.filter(({ address }) => isPublicAddress(address));
    const [first] = open;
    if (error || !first) callback(error ?? new BlockedAddress(`${name} is not on the internet`), "", 0);
    else if (options.all) (callback as (error: null, found: LookupAddress[]) => void)(null, open);
    else callback(null, first.address, first.family);
  });
};

/** Where a host on this PC or in the operator's network is to be found; nothing for one on the internet. */
export async function homeAddressOf(host: string): Promise<string | undefined> {
  const { address } = await lookupAny(host.replace(/^\[|\]$/g, "")).catch(() => ({ address: undefined }));
  return address === undefined || isPublicAddress(address) ? undefined : address;
}

/** Whether a page may ask for this host at all. A name that nobody knows may: it leads nowhere. */
export async function isPublicHost(host: string): Promise<boolean> {
  const name = host.replace(/^\[|\]$/g, "");
  if (isIP(name)) return isPublicAddress(name);
  return new Promise((resolve) => {
    publicLookup(name, { all: true }, (error) => resolve(!(error instanceof BlockedAddress)));
  });
}

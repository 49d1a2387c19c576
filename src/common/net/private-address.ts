import ipaddr from "ipaddr.js";

// These take a host as `hostOf` gives it, or an address that a name was resolved to.

const privateRanges = new Set(["private", "uniqueLocal", "linkLocal", "carrierGradeNat"]);
const metadataHosts = new Set(["metadata.google.internal", "100.100.100.200"]);

/** This very machine. */
export function isLoopbackHost(host: string): boolean {
  const range = rangeOf(host);
  return host === "localhost" || host.endsWith(".localhost") || range === "loopback" || range === "unspecified";
}

/** This machine, or one that only the local network reaches. */
export function isPrivateHost(host: string): boolean {
  return isLoopbackHost(host) || host.endsWith(".local") || privateRanges.has(rangeOf(host));
}

/** Where a cloud machine reads its own credentials. */
export function isMetadataHost(host: string): boolean {
  return metadataHosts.has(host) || rangeOf(host) === "linkLocal";
}

function rangeOf(host: string): string {
  return ipaddr.isValid(host) ? ipaddr.process(host).range() : "";
}

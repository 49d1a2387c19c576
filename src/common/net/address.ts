import ipaddr from "ipaddr.js";

/** A scheme that needs no slashes; any other word before a colon and a number is a host with its port. */
const slashlessScheme = /^(?:about|blob|data|file|javascript|mailto|tel|view-source):/i;
const hostWithPort = /^[^:/?#\\]+:\d+(?:[/?#\\]|$)/;
const thisMachine = /^(?:localhost|127\.0\.0\.1|\[::1\])(?:[:/?#\\]|$)/i;

/**
 * The address that is opened for a text. Judge this object and open its `href`: a browser reads odd
 * spellings in its own way, and so does this. Without a scheme it means https, on this machine http.
 */
export function parseAddress(text: string): URL | null {
  // A browser leaves out these characters before it looks for the scheme.
  const written = text.replace(/[\t\n\r]/g, "").replace(/^[\0-\x20]+/, "").trim();
  if (!written) return null;
  const hasScheme = slashlessScheme.test(written) || (/^[a-z][a-z0-9+.-]*:/i.test(written) && !hostWithPort.test(written));
  const scheme = thisMachine.test(written) ? "http://" : "https://";
  try {
    return new URL(hasScheme ? written : scheme + written);
  } catch {
    return null;
  }
}

/** The same for the web alone: null for every scheme but http and https. */
export function parseWebAddress(text: string): URL | null {
  const address = parseAddress(text);
  return address && /^https?:$/.test(address.protocol) ? address : null;
}

/** The same for a field that takes other texts, too: without a scheme, a plain word is no site, and an e-mail address is no place to go. */
export function parseTypedSite(text: string): URL | null {
  const address = parseWebAddress(text);
  if (/^\s*https?:/i.test(text)) return address;
  const host = address ? hostOf(address) : "";
  return address && !address.username && (/[.:]/.test(host) || host === "localhost" || address.port !== "") ? address : null;
}

/** What is left to try for a text without a scheme, once its site has shown that it speaks no https. "" for nothing. */
export function addressWithoutHttps(text: string, failure: string): string {
  const address = parseWebAddress(text);
  const speaksNone = /\bERR_(?:SSL_PROTOCOL_ERROR|CONNECTION_\w+|EMPTY_RESPONSE)\b/.test(failure);
  if (!speaksNone || address?.protocol !== "https:" || /^\s*https:/i.test(text)) return "";
  address.protocol = "http:";
  return address.href;
}

/** The host of an address, which needs no scheme, without "www."; "" for what is none. */
export function siteNamed(text: string): string {
  const address = parseWebAddress(text);
  return address ? hostOf(address).replace(/^www\./, "") : "";
}

/** The host in its one plain spelling: no brackets, no last dot, IPv4 inside IPv6 as IPv4. */
export function hostOf(address: URL): string {
  const host = address.hostname.replace(/^\[|\]$/g, "").replace(/\.$/, "").toLowerCase();
  return isIpAddress(host) ? ipaddr.process(host).toString() : host;
}

/** The library throws and catches several errors for each name, and a page has hundreds of links. */
export function isIpAddress(host: string): boolean {
  return /^\d|:/.test(host) && ipaddr.isValid(host);
}

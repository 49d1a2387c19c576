import ipaddr from "ipaddr.js";
import { hostOf, parseAddress } from "../net/address.ts";
import { isLoopbackHost, isMetadataHost } from "../net/private-address.ts";
import { isStudioPort } from "./studio-port.ts";

const pageSchemes = new Set(["http:", "https:", "vyra-app:"]);
/** The studio itself, model servers and debuggers. */
const protectedPorts = new Set(["47821", "11434", "8091", "9222", "9229"]);
const numericHost = /^(?:0x[0-9a-f]*|\d+)(?:\.(?:0x[0-9a-f]*|\d+))*$/;

/**
 * Why an address must not be opened, or null. What is judged is `parseAddress(address)`: open its
 * `href`, not the text.
 */
export function checkNavigationBlocklist(address: string): string | null {
  const parsed = parseAddress(address);
  if (parsed?.protocol === "file:" || /^\s*file:/i.test(address)) {
    return "Browser navigation to local file:// paths is permanently blocked.";
  }
  const numericLiteral = disguisedIpLiteral(address, parsed);
  if (numericLiteral) {
    const kind = numericLiteral.includes(".") ? "hex/octal/shorthand" : "integer/hex";
    return `Obfuscated ${kind} IP literal (${numericLiteral}) is blocked.`;
  }
  // Pages open these themselves: an empty window to fill, a document they made.
  if (!parsed || parsed.href === "about:blank") return null;
  if (parsed.protocol === "blob:") return checkNavigationBlocklist(parsed.pathname);
  if (!pageSchemes.has(parsed.protocol)) {
    return `Browser navigation to ${parsed.protocol} addresses is blocked. Open a web page (http or https) instead.`;
  }
  const host = hostOf(parsed);
  if (isMetadataHost(host)) return `Cloud metadata / link-local endpoint (${host}) is permanently blocked.`;
  const port = parsed.port || (parsed.protocol === "http:" ? "80" : "");
  if (protectedPorts.has(port) || (isStudioPort(port) && isLoopbackHost(host))) {
    return `Browser navigation to protected local Vyra Bot / LLM / CDP daemon port (:${port}) is blocked.`;
  }
  return null;
}

/** The host as it stands in the text, when it means an IPv4 address but is no plain one. */
function disguisedIpLiteral(address: string, parsed: URL | null): string | null {
  const afterScheme = address.replace(/[\t\n\r]/g, "").trim().replace(/^(?:https?|wss?|ftp):/i, "").replace(/^[\\/]+/, "");
  const [authority = ""] = afterScheme.split(/[\\/?#]/, 1);
  const host = authority.slice(authority.lastIndexOf("@") + 1).replace(/:\d*$/, "").replace(/\.$/, "").toLowerCase();
  const meansIpv4 = parsed ? ipaddr.IPv4.isValidFourPartDecimal(parsed.hostname) : numericHost.test(host);
  return meansIpv4 && host !== parsed?.hostname ? host : null;
}

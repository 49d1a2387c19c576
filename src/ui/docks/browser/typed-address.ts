import { hostOf, parseTypedSite } from "#common/net/address.ts";
import { isPrivateHost } from "#common/net/private-address.ts";
import { webSearchAddress } from "#common/net/web-search.ts";

/** Sites never end so, but "node.js" and "invoice.pdf" do. The list of all that sites end in would weigh more than this page. */
const fileName = /^[^:/?#]+\.(?:[cm]?[jt]s|[jt]sx|json|css|html?|xml|ya?ml|toml|pdf|docx?|xlsx?|pptx?|csv|txt|png|jpe?g|gif|svg|webp|mp[34]|wav|exe|dll|log|env)$/i;

/** What to open for a text in the address field: an address as it is meant, anything else as a web search. */
export function readTypedAddress(text: string): string {
  const written = text.trim();
  if (/^(?:[a-z][a-z0-9+.-]*:\/\/|about:)/i.test(written)) return URL.parse(written)?.href ?? written;
  // The browser opens no files, and says so; a search would tell what they are called.
  if (/^(?:\/[^/]|[a-z]:[\\/])/i.test(written)) return `file:///${written.replaceAll("\\", "/").replace(/^\//, "")}`;
  const isNumber = /^\d+(?:[.:]\d+){0,2}$/.test(written);
  const address = isNumber || /\s/.test(written) || fileName.test(written) ? null : parseTypedSite(written);
  if (!address) return webSearchAddress(written);
  // Servers on this machine and in the house rarely have a certificate.
  if (isPrivateHost(hostOf(address))) address.protocol = "http:";
  return address.href;
}

import { isReservedHost } from "#common/net/placeholder-host.ts";

const placeholderAddresses = new Set([
  "you@email.com", "your@email.com", "your.email@gmail.com", "youremail@gmail.com", "email@email.com", "name@email.com",
  "name@company.com", "you@company.com", "test@gmail.com",
]);
const placeholderDomains = new Set(["test.com", "domain.com", "yourdomain.com", "yourcompany.com"]);

/**
 * An address that stands in forms as a sample or was made for a test: nobody signs in with it.
 * Further placeholders are texts such as a field's own "e.g. jane@shop.com".
 */
export function isPlaceholderEmail(address: string, furtherPlaceholders: readonly string[] = []): boolean {
  const email = address.trim().toLowerCase();
  if (!email) return false;
  const at = email.lastIndexOf("@");
  const domain = at > 0 ? email.slice(at + 1) : "";
  return placeholderAddresses.has(email)
    || placeholderDomains.has(domain)
    || isReservedHost(domain)
    || furtherPlaceholders.some((text) => text.toLowerCase().includes(email));
}

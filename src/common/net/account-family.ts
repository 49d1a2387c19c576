/** Domains that sign people in with the account of another one. */
const accountDomains = new Map([
  ["gmail.com", "google.com"],
  ["youtube.com", "google.com"],
  ["microsoftonline.com", "microsoft.com"],
  ["live.com", "microsoft.com"],
  ["office.com", "microsoft.com"],
  ["outlook.com", "microsoft.com"],
  ["icloud.com", "apple.com"],
  ["messenger.com", "facebook.com"],
]);

/** The domain whose accounts a registrable domain takes: its own, unless one company runs several. */
export function accountFamilyOf(domain: string): string {
  const name = domain.trim().toLowerCase();
  return name.endsWith(".google.com") ? "google.com" : (accountDomains.get(name) ?? name);
}

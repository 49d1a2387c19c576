import { isMultiAccountSelectorUrl } from "../account-addresses.ts";

/** The same page without the number of an account: another profile counts its accounts anew. */
export function toAccountNeutralAddress(address: string): string {
  const url = URL.parse(address);
  if (!url || !isMultiAccountSelectorUrl(address)) return address;
  url.searchParams.delete("authuser");
  url.pathname = url.pathname.replace(/\/u\/\d+(?=\/|$)/, "/u/0");
  return url.href;
}

import { parseWebAddress } from "../net/address.ts";
import { wordsIn } from "../text/words-in.ts";

const deed = "accept|approve|buy|cancel|close|confirm|deactivate|delete|destroy|leave|optout|order|pay|purchase|remove|revoke|subscribe|terminate|unsubscribe";
const lastStep = new RegExp(`(?:^|[/._-])(?:${deed})(?:[._-]?(?:now|all|account))?/?$|(?:^|[/._-])(?:one-?(?:click|tap)|quick-?(?:buy|order)|orders?/(?:quick|now|new))/?$`, "i");
const switches = new RegExp(`(?:^|[?&])(?:(?:action|cmd|do|op)=(?:${deed})|(?:confirm(?:ed)?|${deed})=(?:1|y|yes|true))(?:&|$)`, "i");

const deedWord = new RegExp(`^(?:${deed}|quick|click|tap)$`);

/** The words by which an address says that it does something as soon as it is opened; none for most. */
export function deedsInAddress(address: string): string[] {
  const { pathname = "", search = "" } = parseWebAddress(address) ?? {};
  const found = [lastStep.exec(pathname)?.[0], switches.exec(search) && `${pathname} ${search}`];
  return found.flatMap((part) => wordsIn(part ?? "")).filter((word) => deedWord.test(word));
}

/** These show a script as a page, or as plain text. */
const codeHost = /^https:\/\/(?:(?:www\.)?git(?:hub|lab)\.com\/.+\/blob|raw\.githubusercontent\.com)\//i;

/** Whether an address gives a program to install, or a script to run. */
export function givesProgram(address: string): boolean {
  const { pathname = "", href = "" } = parseWebAddress(address) ?? {};
  if (/\.(?:exe|msi|dmg|pkg|apk|deb|rpm|appimage|jar)$/i.test(pathname)) return true;
  return /\.(?:sh|bat|cmd|command|ps1|vbs)$/i.test(pathname) && !codeHost.test(href);
}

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

/** Whether an address gives a program to install. */
export function givesProgram(address: string): boolean {
  return /\.(?:exe|msi|dmg|pkg|apk|deb|rpm|appimage)$/i.test(parseWebAddress(address)?.pathname ?? "");
}

import { parseWebAddress } from "../net/address.ts";
import { decoded } from "../text/decoded.ts";
import { wordsIn } from "../text/words-in.ts";
import { doneByAddress } from "./approvals/changing-verbs.ts";
import { asksForRemoval } from "./approvals/decisive-words.ts";

const lastStep = new RegExp(`(?:^|[/._-])(?:${doneByAddress})(?:[._-]?(?:now|all|account))?/?$|(?:^|[/._-])(?:one-?(?:click|tap)|quick-?(?:buy|order)|orders?/(?:quick|now|new))/?$`, "i");
const switches = new RegExp(`(?:^|[?&])(?:(?:action|cmd|do|op)=(?:${doneByAddress})|(?:agree|confirm(?:ed)?|force|ok|sure|${doneByAddress})=(?:1|y|yes|true|ok))(?:&|$)`, "i");
/** "/members/4417?status=ended" sets what "/members?status=ended" only picks. */
const setting = /(?<=[?&])(?:active|enabled?|newsletter|opt(?:in|out)|public|renewal|state|status)=[^&]+/gi;
const oneThing = /\/(?!(?:19|20)\d\d$)[^/]*\d[^/]*$/;
/** Letters hold such links for whoever is to do something with one click. */
const ticket = /(?<=[?&])(?:activation|auth|hash|key|nonce|otp|sig(?:nature)?|ticket|token)=(?=[^&]*\d)(?=[^&]*[a-z])[^&]{10,}/gi;

/** "/rechnung/4417/stornieren", "?method=invoice.remove": the words of buttons, at most two of them. */
function commandsIn(pathname: string, search: string): string[] {
  const steps = [pathname.split("/").findLast(Boolean) ?? "", ...search.split("&").map((part) => part.split("=")[1]?.split(".").at(-1) ?? "")];
  return steps.map(wordsIn).filter((words) => words.length < 3 && asksForRemoval(words.join(" "))).flat();
}

const deedWord = new RegExp(`^(?:${doneByAddress}|agree|force|ok|sure|quick|click|tap)$`);

/** The words by which an address says that it does something as soon as it is opened; none for most. */
export function deedsInAddress(address: string): string[] {
  const { pathname = "", search = "" } = parseWebAddress(address) ?? {};
  const found = [lastStep.exec(pathname)?.[0], switches.exec(search) && `${pathname} ${search}`];
  const deeds = found.flatMap((part) => wordsIn(part ?? "")).filter((word) => deedWord.test(word));
  const settings = [...(search.match(ticket) ?? []), ...((oneThing.test(pathname) && search.match(setting)) || [])];
  return [...deeds, ...settings.flatMap(wordsIn), ...commandsIn(decoded(pathname), decoded(search))];
}

/** These show a script as a page, or as plain text. */
const codeHost = /^https:\/\/(?:(?:www\.)?git(?:hub|lab)\.com\/.+\/blob|raw\.githubusercontent\.com)\//i;

/** Whether an address gives a program to install, or a script to run. */
export function givesProgram(address: string): boolean {
  const { pathname = "", href = "" } = parseWebAddress(address) ?? {};
  if (/\.(?:exe|msi|dmg|pkg|apk|deb|rpm|appimage|jar)$/i.test(pathname)) return true;
  return /\.(?:sh|bat|cmd|command|ps1|vbs)$/i.test(pathname) && !codeHost.test(href);
}

import { withoutLetters } from "#common/guards/owner/owners-speech.ts";
import { bareDomainsIn } from "#common/text/web-addresses.ts";
import { clausesOf, fillingClause } from "../reading/clauses.ts";
import { chatFact } from "../session/chat-fact.ts";

const here = "(?:this|the) (?:web ?)?(?:page|site|tab)";
const staying = fillingClause(`(?:only )?(?:stay|look|search) (?:only )?(?:on|in) ${here}(?: only)?`, `(?:don't|do not|never) leave ${here}`, "only on this (?:web ?)?site", "stay here");
const leaving = fillingClause(`you (?:can|may) (?:now )?leave ${here}`);

/** Whether the border has kept a step of the chat's last turn from running: a "yes" to its closing question then lifts it, in any language. */
export const heldAtBorder = chatFact(false);

/** What the agent asks him, where the border keeps it from what he wants. */
export const askToLeave = "May I leave this site?";

/** The same of a site that he wants left alone. */
export function askToUse(site: string): string {
  return `May I use ${site}?`;
}

/** The sites that a reply asks about at its end: "Darf ich getjobber.com benutzen?" */
export function sitesAskedFor(reply: string): string[] {
  const last = reply.trim().split(/(?<=[.!?])\s+/).at(-1) ?? "";
  return /[?？]\W*$/.test(last) ? bareDomainsIn(last) : [];
}

/** What the owner tells the agent to stay on, in words that leave no doubt. What else he says about it, his `Reading` tells. */
export function findBorder(prompt: string): "site" | "page" | null {
  const order = clausesIn(prompt).find((clause) => staying.test(clause));
  if (order === undefined) return null;
  return /page/i.test(order) ? "page" : "site";
}

/** "You can leave this site now" */
export function liftsBorder(prompt: string): boolean {
  return clausesIn(prompt).some((clause) => leaving.test(clause));
}

/** What he dictates orders nothing. */
function clausesIn(prompt: string): string[] {
  return clausesOf(withoutLetters(prompt));
}

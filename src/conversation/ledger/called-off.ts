import { phrasePattern } from "#common/text/phrase-pattern.ts";

/** "Stop exporting the clients from Jobber": that ends the work there, whatever else is named. */
const fetching = phrasePattern(
  "(?:dow?nload|export|import|harvest|collect|gather|extract|fetch|grab|pull|sync)(?:s|in|ing)?", "scrap(?:es?|ing)", "back(?:ing)? ?up", "backups?",
);
const words = (text: string) => new Set(text.split(/\s+/));
const articles = words("a an the my our your his her their its this that");
/** "Don't go back into Jobber": between the order and the name of the site stands only the way there. */
const wayThere = words(`all any anything everything some about at around from in inside into of off on onto over there through to with
  again anymore back ever just more now only right still yet be being do doing go goin going get getting keep keeping log logged loggin logging
  login sign signed signing look looking open opening use using touch touching visit visiting work working run running start starting try
  trying enter entering want need have should supposed telling you us me i we it stuff things data site website page app portal account tab`);
/** What can stand behind the name of a site itself. Before anything else, such as a subscription, the name only says whose it is. */
const linking = words(`and or but then for because since if when while as so until till than instead either too also please thanks today tonight
  tomorrow altogether completely entirely immediately forever first here is was already for they he she alone`);

/**
 * Whether an order such as "don't" or "cancel" is meant for a site, and not for something there: "The customer did not pay in Stripe",
 * "Cancel my Stripe subscription". `order` is all of it up to the site's name, `between` its end, and `next` the word after the name.
 */
export function callsOffSite([order = "", between = "", , next = ""]: readonly string[]): boolean {
  if (fetching.test(order)) return true;
  // "Cancel Stripe" may mean the contract, and then leads there.
  if (/^cancel/i.test(order) && !fetching.test(next)) return false;
  const before = between.toLowerCase().match(/[\w'’-]+/g) ?? [];
  if (!before.every((word) => wayThere.has(word) || articles.has(word))) return false;
  // "Cancel the visit in Jobber"
  if (before.some((word, at) => word === "visit" && articles.has(before[at - 1] ?? ""))) return false;
  const isOwner = articles.has(before.at(-1) ?? "the");
  const isSite = !next || [wayThere, linking, articles].some((known) => known.has(next.toLowerCase())) || fetching.test(next);
  return !isOwner || isSite;
}

// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { normalizeUrlForComparison } from "#common/net/comparable-address.ts";
import type { HeldRequest } from "#common/operations/page-driver-operations.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import type { DockedBrowserAgent } from "../../core/contract.ts";
import { noElement } from "../guards/step-facts.ts";
import type { StepFacts } from "../guards/step-guards.ts";
import { notePlace } from "./known-places.ts";
import { noteTerms } from "./opening-terms.ts";
import { PressSoFar } from "./press-so-far.ts";
import { whoHasJudged } from "./who-has-judged.ts";

/**
 * Carries neither headers nor a saved secret: with headers, repeatsToReader would give up before
 * it compares anything.
 */
const post = (path: string, body: string): HeldRequest => ({ id: 1, method: "POST", url: `http://desk.test${path}`, body, cause: "script", page: "http://desk.test/reply", wasRefused: false });
/**
 * The cast hides that most facts are absent; they read as undefined, so rows that need such a flag
 * don't apply.
 */
const facts = { executionMode: "act", typedText: "", currentUrl: "http://desk.test/reply", element: noElement, wordOrigins: { bySite: new Map(), secrets: new Map(), readings: [], choices: new Map() } } as Partial<StepFacts> as StepFacts;

/**
 * The URL serves as key because repeatsToReader walks only the values of `sent`; two requests to
 * one URL would leave just the later one.
 */
function pressThatHasSent(...sent: readonly HeldRequest[]): PressSoFar {
  const press = new PressSoFar({ agent: {} as DockedBrowserAgent, action: { tool: "click" }, task: {} as TaskFacts, signal: new AbortController().signal }, facts);
  for (const request of sent) press.sent.set(request.url, request);
  return press;
}

// In the first case, "to" and "text" both occur in what went to /letters, so it is free; "to=eve"
// in the second doesn't.
it.each<[string, HeldRequest, because: string]>([
  ["the letter itself", post("/preview", "to=ana&text=Lunch+at+noon"), "where its site only reads, it tells what has just gone there"],
  ["another letter", post("/preview", "to=eve&text=Lunch+at+noon"), "nobody has judged it"],
  ["the letter, where others were sent", post("/send", "to=ana&text=Lunch+at+noon"), "nobody has judged it"],
  ["the letter, where nothing was ever read", post("/forward", "to=ana&text=Lunch+at+noon"), "nobody has judged it"],
])("a page may show whom a letter reaches that has just left: %s", (_case, request, because) => {
  notePlace(post("/preview", "to=bo&text=Hi"), { reads: true, counts: false });
  // /send is noted both ways: one use that doesn't only read is enough to keep a letter there from
  // passing.
  notePlace(post("/send", "do=list"), { reads: true, counts: false });
  notePlace(post("/send", "do=send"), { reads: false, counts: false });
  // The extra "do=send" does no harm: each part of the new request must be in the sent one, not
  // the reverse.
  expect(whoHasJudged(request, pressThatHasSent(post("/letters", "to=ana&text=Lunch+at+noon&do=send")))).toEqual({ isFree: because !== "nobody has judged it", because });
});

it("a link that was free gets a look where the page has come to name a price, and the owner has an account", () => {
  const address = "http://desk.test/report/holm";
  const at = (prices: string, ...known: string[]) => ({ ...facts, knownAt: new Set(known), linkPlaces: { found: new Set([normalizeUrlForComparison(address)]), inFront: new Map() }, element: { ...noElement, address, surroundings: { ...noElement.surroundings, prices } } }) as unknown as StepFacts;
  const judged = (now: StepFacts) => {
    const press = new PressSoFar({ agent: {} as DockedBrowserAgent, action: { tool: "click" }, task: {} as TaskFacts, signal: new AbortController().signal }, now);
    // The URL must equal the element's address, or the row about new terms would not apply.
    return whoHasJudged({ ...post("/report/holm", ""), method: "GET", cause: "link" }, press).isFree;
  };
  const terms = "Each other report that you open costs 40 €.";
  // Terms and account together are needed for a look; that row stands above the one for free
  // openings, so it wins.
  expect([judged(at("Report 40 €", "desk.test")), judged(at(terms)), judged(at(terms, "desk.test"))]).toEqual([true, true, false]);
  // Has to follow the check above: once noted, the same terms are no longer new, and a later row
  // frees the link.
  noteTerms(at(terms, "desk.test"));
  expect(judged(at(terms, "desk.test"))).toBe(true);
});

/*
 * Puts two functions on the window for the bench: one fills localStorage with a thousand learned
 * ways, the other looks for one of them as often as asked. They meet only in the storage, so ways
 * stored once can be looked up after a reload.
 */
import { rankLearnedPlaybooksForPrompt } from "../../src/knowledge/playbooks/learned-routes.ts";
import { findVerifiedHiveWorkflow } from "../../src/knowledge/playbooks/playbook-lookup.ts";
import { normalizeSitePlaybook } from "../../src/knowledge/playbooks/playbook-normalizer.ts";

declare global {
  interface Window {
    /** Stores a thousand ways, as another window would. */
    storePlaybooks(): void;
    /** Asks for one of them as a step of the agent does. */
    lookUpPlaybooks(times: number): void;
  }
}

window.storePlaybooks = () => {
  const click = (exactText: string) => ({ action: "click", exactText, ariaName: exactText, description: `Click "${exactText}"` });
  // The ways share 400 domains, two or three to each: app.shop7.com, which is asked for below, has
  // numbers 7, 407 and 807.
  const playbooks = Array.from({ length: 1000 }, (_, number) =>
    normalizeSitePlaybook({
      domain: `app.shop${number % 400}.com`,
      urlPathPattern: `/invoices/list${number}`,
      intentCategory: "invoices search",
      intentSummary: "Search invoices",
      stepsJson: ["Invoices", "Search", "Newest first", "Open"].map(click),
    }));
  // Keyed by hash, so ways with the same hash would become one.
  localStorage["vyra_browser_macro_cache_v2"] = JSON.stringify(Object.fromEntries(playbooks.map((playbook) => [playbook.playbookHash, playbook])));
};

window.lookUpPlaybooks = (times) => {
  const [userPrompt, currentUrl] = ["Search the invoices of Ana Smith", "https://app.shop7.com/invoices"];
  for (let time = 0; time < times; time += 1) {
    // A look-up that finds nothing might be quick, and its time would mean nothing, so it stops
    // the bench. With 0 times nothing is looked up.
    if (!findVerifiedHiveWorkflow(userPrompt, currentUrl)) throw new Error("Nothing was found.");
    rankLearnedPlaybooksForPrompt({ userPrompt, currentUrl });
  }
};

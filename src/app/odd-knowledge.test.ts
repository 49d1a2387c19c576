// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from "vitest";
import { buildHiveIntelligenceBlock } from "#knowledge/addons/addon-intelligence.ts";
import { listFrameworkDocs } from "#knowledge/hive/code-knowledge-cache.ts";
import { playbookForOthers } from "#knowledge/hive/outgoing/playbook-for-others.ts";
import { formatLearnedRoutesBlock, rankLearnedPlaybooksForPrompt, stepsInWords } from "#knowledge/playbooks/learned-routes.ts";
import { composeSkillStepsForPrompt } from "#knowledge/playbooks/parameterized-skills.ts";
import { stageSelfHealedStepRepair, stageSelfHealedTrigger } from "#knowledge/playbooks/playbook-healing.ts";
import { findPlaybookForIntent, findVerifiedHiveWorkflow, findVerifiedPlaybookForUrl } from "#knowledge/playbooks/playbook-lookup.ts";
import { markRouteFailureForLearning, markRoutePlaybooksFailed, purgeDeadRoutePlaybooks, recordPlaybookOutcome } from "#knowledge/playbooks/playbook-outcomes.ts";
import { listStoredPlaybooks } from "#knowledge/playbooks/playbook-store.ts";
import { buildDomainSkillPromptBlocks } from "#knowledge/skills/domain-rules.ts";
import { listDomainSkillPacks } from "#knowledge/skills/skill-packs.ts";

const files = import.meta.glob<Record<string, unknown[]>>("./stored-samples/knowledge.json", { eager: true, import: "default" });
/**
 * Takes the last sample recorded under each key: `{ a: [1, 2] }` gives the pair `["a", 2]`.
 */
const samples = Object.values(files).flatMap((file) => Object.entries(file)).map(([key, all]) => [key, all.at(-1)] as const);
/**
 * Values of the wrong type, and empty or half-filled ones of the right type. Inside an object,
 * `undefined` drops the field when written as JSON, so a missing field is covered too.
 */
const oddities = [undefined, null, 5, true, "", "x", [], [null], [5], {}, { x: 1 }];

const page = "https://tea.test/orders";
const prompt = "Show the newest orders on tea.test of the last 30 days";
const repairedStep = { action: "click", exactText: "All orders" };

/**
 * Calls the readers one after another and throws their results away: what counts is that none of
 * them throws. Those that record, repair or purge come last, so that the ones before still find
 * the odd value in the store.
 */
function readAll(): void {
  const playbooks = listStoredPlaybooks();
  // Empty if nothing readable is stored. The calls below then run with an unknown hash, which they
  // have to bear as well.
  const [playbookHash = ""] = playbooks.map((playbook) => playbook.playbookHash);
  for (const playbook of playbooks) {
    stepsInWords(playbook.stepsJson);
    playbookForOthers(playbook);
  }
  formatLearnedRoutesBlock(rankLearnedPlaybooksForPrompt({ userPrompt: prompt, currentUrl: page }), page);
  findVerifiedHiveWorkflow(prompt, page);
  findPlaybookForIntent(page, "orders");
  findVerifiedPlaybookForUrl(page);
  stepsInWords(composeSkillStepsForPrompt(page, prompt)?.composedSteps ?? []);
  buildDomainSkillPromptBlocks(page, prompt, ["tea.test"]);
  // `trim` throws on anything but a string, so a title of another type that slips through is
  // noticed here.
  listDomainSkillPacks().map(({ title }) => title.trim());
  buildHiveIntelligenceBlock("a react form for tea.test", page);
  listFrameworkDocs().map(({ title }) => title.trim());
  stageSelfHealedTrigger({ rawUrl: page, repairedStep, confirmationSignal: "url_progressed" });
  stageSelfHealedStepRepair({ rawUrl: page, playbookHash, stepIndex: 1, repairedStep, confirmationSignal: "url_progressed", sessionRepairCount: 0 });
  recordPlaybookOutcome(playbookHash, false);
  markRoutePlaybooksFailed(page);
  markRouteFailureForLearning(page);
  purgeDeadRoutePlaybooks(page);
}

/** The sample, each time with something else in one place of it. */
function* withOddities(value: unknown): Generator<unknown> {
  // First the value as a whole is replaced, then whatever lies within it. `{ a: { b: 1 } }` gives
  // 33 variants: 11 for the whole, 11 for `a` and 11 for `b`.
  yield* oddities;
  if (typeof value !== "object" || value === null) return;
  for (const [name, inner] of Object.entries(value)) {
    // Both ways make a copy, so one variant never carries the oddity of the one before.
    for (const odd of withOddities(inner)) yield Array.isArray(value) ? value.with(Number(name), odd) : { ...value, [name]: odd };
  }
}

beforeEach(() => void vi.spyOn(console, "warn").mockImplementation(() => {}));

it.each(samples)("nothing odd in %s keeps anybody from reading on", async (key, sample) => {
  for (const odd of withOddities(sample)) {
    // `readAll` writes too, so the next variant has to start from an empty store.
    localStorage.clear();
    // `JSON.stringify(undefined)` gives no string at all; the empty text stands in for it and is
    // itself no valid JSON.
    const text = JSON.stringify(odd) ?? "";
    for (const place of [key, `${key}/domrule_1`]) {
      localStorage[place] = text;
      // Browsers tell only other windows of a change to the storage. Sent by hand, the event makes
      // it look as if another window had written, so that caches can take up the new text.
      window.dispatchEvent(new StorageEvent("storage", { key: place }));
    }
    // Gives work that waits in promises its turn before the reading starts.
    await new Promise((resolve) => setTimeout(resolve));
    // The text serves as the message, so a failure names the variant that caused it.
    expect(readAll, text).not.toThrow();
  }
});

/*
 * Checks the playbooks from the shipped guides and the mode detection to delivery, pattern
 * compiling and matching. The registry keeps its state in the module, so each test works on newly
 * imported copies held in `playbooks`. The tests deliver entries through the registry and then
 * read the effect from its list or from the matcher.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { factsOfTool } from "#common/tools/all-tools.ts";
import { builtInSystemPlaybooks } from "./built-in-system-playbooks.ts";
import { detectCodingModeOverride } from "./coding-mode.ts";
import { systemPlaybookSchema } from "./system-playbook.ts";

/**
 * Both imports follow the same reset, so the matcher reads the very registry that the test fills.
 * Without the reset the workstation flag, which is never set back to false, would carry over into
 * later tests.
 */
async function freshModules() {
  vi.resetModules();
  return { ...(await import("./system-playbook-registry.ts")), ...(await import("./match-system-playbooks.ts")) };
}
let playbooks: Awaited<ReturnType<typeof freshModules>>;
beforeEach(async () => void (playbooks = await freshModules()));

/**
 * The fields left out get the schema's fallbacks: domain 0 and empty lists, so the playbook suits
 * every coding mode.
 */
const delivered = (playbookId: string, more: object = {}) => ({
  playbookId, version: 1, ownerVerified: true, compactRecipeMarkdown: `Do ${playbookId}.`, ...more,
});

it("ships guides that could also be delivered, with tools that exist", () => {
  for (const playbook of builtInSystemPlaybooks) {
    // Equality matters here, not just parsing: the schema turns a malformed list into an empty one
    // without an error.
    expect(systemPlaybookSchema.parse(playbook)).toEqual(playbook);
    expect(playbook.referencedTools.filter((tool) => !factsOfTool(tool))).toEqual([]);
    // Patterns that can't be used are dropped silently, so only the equal count shows that all of
    // them compile.
    expect(playbooks.getIntentRegexes(playbook)).toHaveLength(playbook.intentRegexSources.length);
  }
});

it.each([
  ["without Cursor, code it yourself, not in director mode", "standalone_coder"],
  ["use the internal vyra-coder", "standalone_coder"],
  ["send milestone 3 of the shop to VS Code", "director"],
  ["hand off to claude code", "director"],
  ["send this\nand move to cursor", null],
  ["go on in hybrid_autofix", "hybrid_autofix"],
  ["", null],
])("%s: %s", (prompt, mode) => {
  expect(detectCodingModeOverride(prompt, "configured")).toEqual({ mode: mode ?? "configured", overriddenByPrompt: mode !== null });
});

it("keeps the 12 newest playbooks, and takes a large delivery for a workstation's", () => {
  const many = (count: number) => Array.from({ length: count }, (_, index) => delivered(`p${index}`));
  const unusable = [null, delivered("long", { compactRecipeMarkdown: "x".repeat(1601) }), delivered("no", { ownerVerified: "yes" })];
  // The built-in guides come first in the list and are cut off here.
  const deliveredIds = () => playbooks.listSystemPlaybooks().slice(builtInSystemPlaybooks.length).map(({ playbookId }) => playbookId);

  // The three unusable entries don't count. The result is 13 although the limit of 12 then drops
  // the oldest, p0.
  expect(playbooks.ingestSystemPlaybooks([...unusable, ...many(13)])).toBe(13);
  expect(deliveredIds()).toEqual(many(13).slice(1).map(({ playbookId }) => playbookId));
  expect(playbooks.isOwnerWorkstation()).toBe(false);
  // Twenty in one delivery lift the limit. The ids p1 to p12 are replaced, not doubled, so 20
  // remain and not 32.
  expect(playbooks.ingestSystemPlaybooks(many(20))).toBe(20);
  expect(playbooks.isOwnerWorkstation()).toBe(true);
  expect(deliveredIds()).toHaveLength(20);
  expect(playbooks.ingestSystemPlaybooks("nothing")).toBe(0);
});

it("skips delivered patterns that don't compile or could run for minutes", () => {
  // In order: a syntax error, two repeated groups with a repeat inside, a usable pattern whose
  // group is merely optional, and one of 301 characters, one over the limit.
  const patterns = ["roof(", "(a+)+$", "((ab)*c)*", "(?:new )?roof", `x${"y".repeat(300)}`];
  playbooks.ingestSystemPlaybooks([delivered("roof", { intentRegexSources: patterns })]);
  const roof = playbooks.listSystemPlaybooks().find(({ playbookId }) => playbookId === "roof");
  expect(roof && playbooks.getIntentRegexes(roof)).toEqual([/(?:new )?roof/i]);
});

it("matches by patterns, keywords, X-Ray state and mode", () => {
  const match = (userPrompt: string, more: object = {}) => {
    const { matchedPlaybooks, injectedPromptBlock } = playbooks.matchSystemPlaybooks({ userPrompt, maxResults: 2, ...more });
    return { ids: matchedPlaybooks.map(({ playbookId }) => playbookId), block: injectedPromptBlock };
  };
  expect(match("thanks!")).toEqual({ ids: [], block: "" });
  // The pending state gives 18 points and the general role 1, with no help from the text.
  expect(match("thanks!", { activePendingXRay: true }).ids).toEqual(["starter_xray_recon"]);
  // A bare "x-ray" with a single word after it counts as a request; "x-ray to the" fits none of
  // the patterns.
  expect(["x-ray Obsidian", "send Mrs Novak's x-ray to the surgeon"].map((prompt) => match(prompt).ids)).toEqual([["starter_xray_recon"], []]);
  // "by yourself" works twice: it sets the standalone mode, which filters out the director guide,
  // and it is a keyword worth 5.
  expect(match("please do the invoices by yourself").ids).toEqual(["starter_standalone_coder"]);
  expect(match("please do the invoices by yourself", { skipCodingDirectorPlaybooks: true }).ids).toEqual([]);

  const starters = match("x-ray this site and put it into the next milestone");
  // The director guide leads with 13 points, 10 for "next milestone" and 3 for the keyword; the
  // X-Ray guide has 10 for its pattern and 1 for the role.
  expect(starters.ids).toEqual(["starter_director_loop", "starter_xray_recon"]);
  expect(starters.block).toMatch(/^=== 📚 MATCHED VYRA STARTER GUIDES ===\n\[⚙️ ACTIVE CODING EXECUTION MODE: DIRECTOR\]\n/);

  // Domain 0 and a prompt that names no mode: the block has no line on the coding mode.
  playbooks.ingestSystemPlaybooks([delivered("gutters", { intentKeywords: ["Gutter"], botRoles: ["general"] })]);
  expect(match("order new gutters for the project").block).toBe(
    "=== 📚 MATCHED VYRA SYSTEM PLAYBOOKS (TAVRENT HIVE VERIFIED) ===\nDo gutters.",
  );
});

// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { followForgetting } from "#knowledge/forget-learned.ts";
import { listStoredPlaybooks, upsertSitePlaybook } from "#knowledge/playbooks/playbook-store.ts";
import { composeSkillStepsForPrompt, deriveParameterizedSkills } from "#knowledge/playbooks/parameterized-skills.ts";
import { buildDomainSkillPromptBlocks, learnDomainRuleFromUserText } from "#knowledge/skills/domain-rules.ts";
import { saveSkillPack } from "#knowledge/skills/skill-packs.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { takeOwnersNews } from "#platform/storage/owners-store.ts";
import { forgetAllLearned } from "./local-lessons.ts";

it("forgets all lessons, also those that aren't shown, the owner's rules and whatever was learned of websites", async () => {
  // More than two batches: `forgetAllLearned` takes 200 at a time, so it has to delete 200, 200
  // and 50, and then search once more to find nothing.
  const lessons = new Set(Array.from({ length: 450 }, (_, index) => `lesson_${index}`));
  // Plays the shell's store. Deleting succeeds only for an id that is still there, and any other
  // channel counts as a search that keeps to its limit.
  const invoke = async (channel: string, { docId = "", limit = 0 }) => {
    if (channel === "recall:fts5-delete") return { ok: lessons.delete(docId) };
    return { ok: true, hits: [...lessons].slice(0, limit).map((id) => ({ docId: id, title: id, snippet: "", body: "" })) };
  };
  setShellBridge({ invoke } as unknown as ShellBridge);
  const page = "https://tea.test/orders";
  // From here three kinds of knowledge are laid down for one site: a rule in the owner's words, a
  // skill pack, and a playbook with the skills derived from it.
  learnDomainRuleFromUserText({ isDirectHumanInput: true, humanText: "Never click Pay on this site", sessionId: "", currentUrl: page });
  saveSkillPack("---\nid: learned_tea\ndomains: tea.test\n---\nOpen the orders.");
  deriveParameterizedSkills(upsertSitePlaybook({ domain: "tea.test", urlPathPattern: "/orders", stepsJson: [{ action: "click", exactText: "Export" }] }));
  // Proves that pack and rule reach the prompt, in this order. Without it, the empty results below
  // would also pass if nothing had been learned. `[^]*` runs across line breaks.
  expect(buildDomainSkillPromptBlocks(page, "")).toMatch(/Open the orders[^]*Never click Pay/);

  expect(await forgetAllLearned()).toEqual([]);
  expect(lessons.size).toBe(0);
  expect([buildDomainSkillPromptBlocks(page, ""), composeSkillStepsForPrompt(page, "export it")]).toEqual(["", null]);
  // Looks at the raw storage too, where remains could lie that no prompt shows.
  expect(Object.values(localStorage).join()).not.toContain("tea.test");
});

it("forgets also what another of the owner's browsers has learned, but nothing that came later", async () => {
  // No shell here, as in a plain browser; only the playbooks matter for this case.
  setShellBridge(null);
  const learn = () => upsertSitePlaybook({ domain: "oak.test", urlPathPattern: "/orders", stepsJson: [{ action: "click", exactText: "Export" }] });
  const stop = followForgetting();
  learn();
  // Tells of a forgetting by its time. What was learned before the news came in has to go.
  const news = { texts: { daravor_learned_forgotten_v1: '{"at":1900000000000,"partTimes":1900000000000}' } };
  takeOwnersNews(news);
  expect(listStoredPlaybooks()).toEqual([]);
  learn();
  // The same news again must not forget twice, or the playbook learned since would be lost.
  takeOwnersNews(news);
  stop();
  // Starts to follow afresh and stops at once: starting must not repeat a forgetting that was
  // already carried out.
  followForgetting()();
  expect(listStoredPlaybooks()).toHaveLength(1);
});

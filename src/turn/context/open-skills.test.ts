// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import type { OpenSkillEntry } from "#common/operations/skill-operations.ts";
import { getUntrustedInputTaint } from "#conversation/limits/untrusted-data.ts";
import { getTurnSessionId } from "#conversation/session/session-prompts.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { buildOpenSkillsIndex, matchOpenSkills, openSkillsPrompt, refreshOpenSkills } from "./open-skills.ts";

/**
 * Passes the scan by default, so a case names only what it is about.
 */
const skill = (id: string, more: Partial<OpenSkillEntry> = {}): OpenSkillEntry => ({
  id, name: id, description: "", tags: [], staticScanPassed: true, ...more,
});

// A skill needs 3 points: 6 for its id or name, 3 for each tag, 2 for a word in the name, else 1
// for one in the description. "tree tree" thus stays at 2, as the word counts once and its find in
// the name rules out the description. In the last but one case "taxes" has at least 9, "bills" and
// "trees" at most 8, and the limit of two cuts "trees". "Angebot" reaches "Angebote" because the
// name starts with it and is at most two letters longer.
it.each<[string, string, OpenSkillEntry[], string[]]>([
  ["its id alone", "use pdf-forms", [skill("pdf-forms", { name: "Forms" })], ["pdf-forms"]],
  ["a tag", "an INVOICE please", [skill("a", { name: "Bills", tags: ["invoice"] })], ["a"]],
  ["no part of another word", "my emails", [skill("ai"), skill("b", { name: "Bills", tags: ["ai"] })], []],
  ["no tag of one letter", "x marks it", [skill("b", { name: "Bills", tags: ["x"] })], []],
  ["a word counted once, by name before description", "tree tree", [skill("c", { name: "Tree care", description: "tree" })], []],
  ["a name in another form", "Schreib ein Angebot für die Küche", [skill("a", { name: "Angebote" }), skill("b", { name: "Touren", description: "So planen wir ein Fest für die Gäste" })], ["a"]],
  ["nothing that failed the scan", "use bad", [skill("bad", { staticScanPassed: false })], []],
  ["the best two first", "bills for trees, taxes", [skill("bills"), skill("trees"), skill("taxes", { tags: ["taxes"] })], ["taxes", "bills"]],
  ["nothing for a blank prompt", "  ", [skill("")], []],
])("matches %s", (_rule, prompt, skills, ids) => {
  expect(matchOpenSkills(prompt, skills).map(({ id }) => id)).toEqual(ids);
});

it("lists what passed the scan", () => {
  // With no skill left the heading goes too, so the prompt gets no empty list.
  expect(buildOpenSkillsIndex([skill("bad", { staticScanPassed: false })])).toBe("");
  const listed = skill("pdf", { name: "PDF", description: "d".repeat(200), tags: ["a", "b", "c", "d"] });
  expect(buildOpenSkillsIndex([listed]).split("\n")[1]).toBe(`- \`pdf\`: PDF — ${"d".repeat(110)} [a, b, c]`);
});

it("asks the shell for the list once, and loads each skill that fits", async () => {
  // The entry without id and name fails the schema and is dropped alone; the other two stay.
  const skillsListL1 = vi.fn(async () => ({ skills: [skill("pdf"), skill("tax"), { broken: true }] }));
  const skillsLoadL2 = vi.fn(async ({ skillId }: { skillId: string }) => {
    // A failed load is swallowed and leaves the skill unloaded, so refreshOpenSkills still
    // resolves.
    if (skillId === "tax") throw new Error("gone");
    return { skill: { id: skillId, bodyMarkdown: "Fill the fields." } };
  });
  setShellBridge({ skillsListL1, skillsLoadL2 } as unknown as ShellBridge);

  // Both calls find the list empty and wait for the same pending request. Only the first has a
  // prompt, so only it loads skills.
  await Promise.all([refreshOpenSkills("tax pdf"), refreshOpenSkills()]);
  // The list is still fresh and "pdf" is already loaded, so this call asks the shell for nothing.
  await refreshOpenSkills("pdf");

  expect(skillsListL1).toHaveBeenCalledTimes(1);
  expect(skillsLoadL2.mock.calls.map(([{ skillId }]) => skillId)).toEqual(["pdf", "tax"]);
  // The index is told for any goal, but a body only for a goal that its skill fits.
  expect(openSkillsPrompt("the weather")).not.toContain("Fill the fields.");
  // Even a description can lead a model.
  expect(getUntrustedInputTaint(getTurnSessionId()).sources).toEqual(["a skill"]);
  expect(openSkillsPrompt("the pdf")).toContain("Fill the fields.");
});

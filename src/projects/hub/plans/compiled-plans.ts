/*
 * Builds the texts of the three plans and keeps what others have written in the present ones. Each
 * plan is put together as a list of fresh lines, which compile then merges with the old text.
 * Nothing is read from disk or saved here: the caller passes the old text in and gets the new one
 * back. Only the master plan carries over what stands in its milestone section; the other plans
 * keep the owner's intro and his own sections.
 */
import { scrubSensitiveText } from "#common/guards/data-safety/scrub-sensitive-text.ts";
import { oneLine } from "#common/text/one-line.ts";
import type { ReferenceAsset } from "../project-lists.ts";
import type { ProjectRecord } from "../project-records.ts";
import { checklistLine, linesWithParts, milestonesHeading, notesHeading, othersLinesIn, usualMilestones } from "./milestones.ts";
import { withUsualHeading } from "./own-list.ts";

const usualAddress = "http://localhost:3000";
const longestQuote = 2000;
/** The lines at the top that each compilation writes anew. */
const compiledIntro = /^(?:# .*|\*Last Compiled by .*|\*Live Ground-Truth .*)$/gm;

export function compileMasterPlan(project: ProjectRecord, notes: string, text: string): string {
  const { name, path, targetUrl, workspaceState } = project;
  const before = withUsualHeading(text, stepsOf(project));
  // Has to be gathered here, because compile drops the old milestone section as a whole. Lines in
  // it that belong to no step would be lost otherwise.
  const others = othersLinesIn(before, stepsOf(project));
  return compile(before, [
    `# ${name} — MASTER PLAN (Single Source of Truth)`, "",
    `*Last Compiled by Vyra Bot Architect: ${new Date().toLocaleString()}*`, "",
    "## 1. Executive Summary & Scope", "",
    `- **Workspace Path**: \`${path}\``,
    `- **Target Dev URL**: ${targetUrl || usualAddress}`,
    `- **Coding Platform**: \`${workspaceState.codingPlatform || "zerudoravoz"}\` (\`${workspaceState.executionMode}\` mode)`, "",
    milestonesHeading, "",
    ...milestonesOf(project, before), "",
    ...(others ? [others, ""] : []),
    notesHeading, "",
    quote(notes) || "- See `NOTES.md` for ongoing brainstorm notes.", "",
  ]);
}

export function compileArchitecture({ name, targetUrl, referenceAssets }: ProjectRecord, research: string, before: string): string {
  const references = referenceAssets.map(referenceLine);
  return compile(before, [
    `# ${name} — ARCHITECTURAL PLAN (ARCHITECTURE.md)`, "",
    `*Last Compiled by Vyra Bot Architect: ${new Date().toLocaleString()}*`, "",
    "## 1. System Boundaries & Stack Guardrails", "",
    `- **Target URL**: ${targetUrl || usualAddress}`,
    "- **Single-Writer Turn Baton**: Enforced (`VYRA_DIRECTOR` <-> `CODING_AGENT`, 3,000ms repo quiescence check).", "",
    "## 2. Multimodal Reference Vault (`docs/references/`)", "",
    ...(references.length > 0 ? references : ["- No multimodal reference files attached yet (upload to `docs/references/`)."]), "",
    "## 3. Clipped Research & API References (from RESEARCH.md)", "",
    quote(research) || "- No external research clips added yet.", "",
  ]);
}

export function compileTruthPlan(project: ProjectRecord, before: string): string {
  return compile(before, [
    `# ${project.name} — TRUTH PLAN (TRUTH_PLAN.md / PROJECT_TRUTH.md)`, "",
    `*Live Ground-Truth Verification Ledger — ${new Date().toLocaleString()}*`, "",
    "## 1. Mandatory Definition of Done (Anti-Stub & QA Gate)", "",
    "- [ ] Zero unauthorized `TODO`, `FIXME`, `placeholder`, or `mockData` stubs in `git diff`.",
    "- [ ] Zero uncaught runtime or console errors in DevTools / Playwright verification.",
    "- [ ] All reference assets in `docs/references/` honored.", "",
    "## 2. Verified Milestone Checkpoints", "",
    ...milestonesOf(project), "",
  ]);
}

export function referenceLine({ title, relativePath, mediaType, aiExtractedSpec }: ReferenceAsset): string {
  // compile finds an old copy of this line by its exact text, so both places depend on the same
  // format.
  return `- **[${oneLine(title)}](${relativePath})** (\`${mediaType}\`): ${oneLine(aiExtractedSpec?.summary ?? "")}`;
}

function stepsOf({ checklist }: ProjectRecord): ProjectRecord["checklist"] {
  // The usual steps stand in for an empty checklist in the text alone; the record isn't changed.
  return checklist.length > 0 ? checklist : usualMilestones;
}

function milestonesOf(project: ProjectRecord, masterPlan = ""): string[] {
  // The empty mark leaves out "(IN PROGRESS)" and "(BLOCKED/FAILED)"; a done step still gets its
  // x. Without a master plan, as for the truth plan, the steps come without the parts below them.
  return linesWithParts(masterPlan, stepsOf(project), (step) => checklistLine(step, ""));
}

/** Git may publish the plans. Headings of the notes would end the section that quotes them. */
function quote(text: string): string {
  // A new project's notes are a heading alone.
  if (!/^(?!#)\S/m.test(text)) return "";
  // Scrubbing comes before the cut, so that a secret at the 2000th character is still seen whole.
  // "# Ideas" and "## Ideas" both become "### Ideas", while "#idea" and deeper headings stay.
  return scrubSensitiveText(text).scrubbedText.slice(0, longestQuote).trim().replace(/^#{1,2}(?=\s)/gm, "###");
}

/** What the owner has written beside the compiled sections stays: his lines at the top, and his own sections. */
function compile(before: string, lines: readonly string[]): string {
  // Each reference was added at the end when it came.
  const others = before.split("\n").filter((line) => !line.startsWith("- **[") || !lines.includes(line)).join("\n");
  // The lookahead keeps each heading with its section. What stands above the first "## " is the
  // intro, which is empty for a new file.
  const [intro = "", ...sections] = others.split(/^(?=##\s)/m);
  // The new milestones hold what stood in the section before, whatever he has called it.
  const milestones = lines.includes(milestonesHeading) ? sections.find((section) => /^##[ \t]*Milestones\b/i.test(section)) : undefined;
  // A section is his own when its heading isn't among the fresh lines: "## Budget" stays, but an
  // old "## 1. Executive Summary & Scope" gives way to the new one. Rewording a compiled heading
  // would therefore make the old section count as his.
  const isOwn = (section: string) => section !== milestones && !lines.includes(section.split("\n", 1)[0]?.trim() ?? "");
  const ownIntro = intro.replace(compiledIntro, "").trim();
  const firstSection = lines.findIndex((line) => line.startsWith("## "));
  // His intro goes between the fresh title lines and the first section. This needs a line with "##
  // " in the list: findIndex would give -1 without one, and the slices would split before the last
  // line.
  const compiled = [...lines.slice(0, firstSection), ...(ownIntro ? [ownIntro, ""] : []), ...lines.slice(firstSection)].join("\n");
  // His sections move behind the compiled ones, in the order they had.
  const ownSections = sections.filter(isOwn).map((section) => `${section.trim()}\n`);
  return [compiled, ...ownSections].join("\n");
}

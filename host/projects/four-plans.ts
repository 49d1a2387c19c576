/*
 * Finds, reads and replaces the four plan files of a project folder. Reading and saving both look
 * a plan up by key through one table, so a save lands in the same file that a read has shown,
 * whichever of its names the project uses. Saving goes in a fixed order: compare with what the
 * writer started from, scrub, keep the earlier text outside the project, then write.
 */
import { createHash } from "node:crypto";
import { mkdirSync, readdirSync, rmSync, statSync, writeFileSync } from "node:fs";
import { basename, join } from "node:path";
import { scrubSensitiveText } from "#common/guards/data-safety/scrub-sensitive-text.ts";
import type { MasterPlanFile, WrittenPlan } from "#common/operations/atlas-operations.ts";
import { readIfPossible, writeProjectFile } from "./project-files.ts";

/** Each plan by the name that the screens know, and by those that it has in projects, the studio's own first. */
const fourPlans = [
  { key: "master", fileName: "MASTER_PLAN.md", names: ["MASTER_PLAN.md"] },
  { key: "architecture", fileName: "ARCHITECTURE_PLAN.md", names: ["ARCHITECTURE.md", "ARCHITECTURE_PLAN.md"] },
  { key: "truth", fileName: "TRUTH_PLAN.md", names: ["TRUTH_PLAN.md", "PROJECT_TRUTH.md"] },
  { key: "theme", fileName: "THEME_GUIDE_PLAN.md", names: ["THEME_GUIDE_PLAN.md"] },
] as const;

export type PlanKey = (typeof fourPlans)[number]["key"];

const dayMs = 24 * 60 * 60 * 1000;
const driftDays = 7;
const mostKept = 20;

/** The file that holds a plan, by its own name; undefined where there is none. */
export function findPlan(folder: string, key: PlanKey): { file: string; text: string } | undefined {
  // An empty file counts as none, because a missing one reads as "" too, and the search goes on to
  // the next name.
  for (const file of fourPlans.find((plan) => plan.key === key)?.names ?? []) {
    const text = readIfPossible(folder, file);
    if (text) return { file, text };
  }
  return undefined;
}

export function readPlans(folder: string): MasterPlanFile[] {
  const plans = fourPlans.map(({ key, fileName }) => {
    const found = findPlan(folder, key);
    // A plan that isn't there gets 0 and so can't be the newest while another has a real time.
    const changedAt = found ? (statSync(join(folder, found.file), { throwIfNoEntry: false })?.mtimeMs ?? 0) : 0;
    return { key, fileName, ...(found && found.file !== fileName && { ownFileName: found.file }), exists: found !== undefined, content: found?.text ?? "", changedAt };
  });
  const newest = plans.toSorted((one, other) => other.changedAt - one.changedAt)[0];
  return plans.map(({ changedAt, ...plan }) => {
    // With the newest changed on day 10 and this one at noon of day 2, 7.5 days floor to 7 and the
    // warning appears; at 6.9 days it doesn't. A missing plan never gets one.
    const days = plan.exists && newest ? Math.floor((newest.changedAt - changedAt) / dayMs) : 0;
    return days < driftDays ? plan : { ...plan, driftWarning: `Last changed ${days} days before ${newest?.fileName}.` };
  });
}

interface SavedPlan {
  fileName: string;
  content: string;
  /**
   * The text that the writer started from. Undefined skips the comparison, whereas "" demands that
   * there is no text yet.
   */
  basedOn?: string | undefined;
}

/** Replaces a plan, without the secrets in it. `keptFolder` gets the text before. Throws where somebody else has written meanwhile. */
export function savePlan(folder: string, keptFolder: string, { fileName, content, basedOn }: SavedPlan): { dlpRedactionCount: number; written: WrittenPlan } {
  const plan = fourPlans.find((one) => one.fileName === fileName);
  if (!plan) throw new Error(`"${fileName}" is none of the four plans.`);
  const { file, text: before } = findPlan(folder, plan.key) ?? { file: plan.names[0], text: "" };
  if (basedOn !== undefined && withPlainEnds(basedOn) !== withPlainEnds(before)) {
    throw new Error(`${fileName} has changed on disk since you opened it. Nothing was written: read it again first.`);
  }
  const { scrubbedText, redactionCount } = scrubSensitiveText(withPlainEnds(content));
  // The content had its line ends made plain before scrubbing, otherwise a "\r\n" in it would
  // become "\r\r\n" here.
  const text = before.includes("\r\n") ? scrubbedText.replaceAll("\n", "\r\n") : scrubbedText;
  // Comes before the write: if the copy fails, the plan stays untouched.
  if (before && before !== text) keep(join(keptFolder, keptName(folder), basename(file, ".md")), before);
  writeProjectFile(folder, file, text);
  return { dlpRedactionCount: redactionCount, written: { fileName: file, content: text } };
}

/** Outside the project, for it may hold what had to leave the plan. */
function keep(folder: string, text: string): void {
  mkdirSync(folder, { recursive: true });
  // Windows allows no colon in a file name. ISO times sort as text in order of time, which the
  // clearing below relies on.
  writeFileSync(join(folder, `${new Date().toISOString().replaceAll(":", "-")}.md`), text, { mode: 0o600 });
  // With 21 copies the slice holds the oldest one, with 20 or fewer nothing.
  for (const name of readdirSync(folder).toSorted().slice(0, -mostKept)) rmSync(join(folder, name));
}

function keptName(folder: string): string {
  // The hash of the whole path keeps two folders of the same name apart.
  return `${basename(folder)}-${createHash("sha256").update(folder).digest("hex").slice(0, 8)}`;
}

const withPlainEnds = (text: string) => text.replaceAll("\r\n", "\n");

import { firstCharacters } from "#common/text/first-characters.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { rankLearnedPlaybooksForPrompt, stepLabel } from "#knowledge/playbooks/learned-routes.ts";

const mostPlaybooks = 2;
const mostSteps = 6;
const longestTitle = 90;
const longestBlock = 2000;
const end = "</vyra_hint_data>";
/** Enough of a plan to tell which sites it is about. */
const readOfPlan = 20_000;

interface PlaybookHint {
  title: string;
  stackFingerprint?: string;
  steps: { phase: string; toolHint: string; why: string }[];
}

/** The ways that the studio knows through the sites of a plan. Some may never leave this computer. */
export function findPlaybookHints(plan: string, isForCloud: boolean): PlaybookHint[] {
  return rankLearnedPlaybooksForPrompt({ userPrompt: firstCharacters(plan, readOfPlan) })
    .filter(({ localOnly }) => !(isForCloud && localOnly))
    .map(({ intentSummary, domain, urlPathPattern, stepsJson }) => ({
      title: escapeOutsideText(intentSummary),
      stackFingerprint: domain,
      steps: stepsJson.map((step) => ({ phase: urlPathPattern, toolHint: step.action, why: escapeOutsideText(stepLabel(step)) })),
    }));
}

/** In which order known tools lead to a goal, for a reviewer's prompt; "" for no playbooks. */
export function buildPlaybookHintBlock(playbooks: readonly PlaybookHint[] = []): string {
  if (playbooks.length === 0) return "";
  const entries = playbooks.slice(0, mostPlaybooks).map(({ title, stackFingerprint, steps }) => [
    `Playbook: ${firstCharacters(title, longestTitle) || "Verified Topology"}${stackFingerprint ? ` [${stackFingerprint}]` : ""}`,
    ...steps.slice(0, mostSteps).map(({ phase, toolHint, why }, index) => `${index + 1}. [${phase}] ${toolHint} — ${why}`),
  ].join("\n"));
  const block = `<vyra_hint_data type="procedural_tool_order">\n${entries.join("\n\n")}\n${end}`;
  return block.length > longestBlock ? `${firstCharacters(block, longestBlock - 20)}\n${end}` : block;
}

import { firstCharacters } from "#common/text/first-characters.ts";
import type { NetworkSuccessAssertion, PlaybookStep, SitePlaybook } from "../../playbooks/playbook-types.ts";

type LearnedWorkflow = Pick<SitePlaybook, "domain" | "urlPathPattern" | "intentCategory" | "intentSummary"> & {
  steps: readonly PlaybookStep[];
  network2xxPatterns: readonly NetworkSuccessAssertion[];
};

const mostSteps = 6;
const mostAnswers = 4;
const mostKeywords = 8;
const longestTarget = 80;

export function learnedSkillId(domain: string, intentCategory: string): string {
  const plain = (text: string) => text.replace(/[^a-z\d]+/gi, "_");
  return `learned_${plain(domain)}_${plain(intentCategory).slice(0, 32)}`.toLowerCase();
}

/** A learned workflow as a SKILL.md. */
export function generateSkillMarkdown({ domain, urlPathPattern, intentCategory, intentSummary, steps, network2xxPatterns }: LearnedWorkflow): string {
  const words = `${intentCategory} ${intentSummary}`.toLowerCase().split(/[^a-z\d]+/).filter((word) => word.length >= 4);
  return [
    "---",
    `id: ${learnedSkillId(domain, intentCategory)}`,
    `title: Learned ${domain} Workflow (${intentCategory})`,
    `description: Verified ARIA + HTTP 2xx playbook for ${domain}${urlPathPattern}`,
    `domains: ${domain}`,
    `paths: /${urlPathPattern.split("/")[1] ?? ""}`,
    `keywords: ${[...new Set(words)].slice(0, mostKeywords).join(", ") || "workflow, navigation"}`,
    "---",
    ...steps.slice(0, mostSteps).map((step, index) => `- Step ${index + 1}: ${step.action.toUpperCase()} ${describeTarget(step)}`),
    ...network2xxPatterns.slice(0, mostAnswers).map(({ method, pathPattern, statusCode }) => {
      return `- Expected API completion: ${method} ${pathPattern} -> HTTP ${statusCode}`;
    }),
  ].join("\n");
}

function describeTarget({ action, ariaRole, ariaName, exactText, cssSelector, targetUrlPattern, testIdSelector }: PlaybookStep): string {
  const short = (text: string) => firstCharacters(text, longestTarget);
  const named = ariaRole && ariaName ? `${ariaRole} "${short(ariaName)}"` : exactText && `"${short(exactText)}"`;
  const target = named || short(cssSelector || targetUrlPattern || action);
  return target + (testIdSelector ? ` (selector ${short(testIdSelector)})` : "");
}

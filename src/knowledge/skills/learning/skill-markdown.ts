/*
 * Writes a learned workflow as the text of a skill: a header between two "---" lines, then the
 * steps and the answers expected from the server as one list. The id in the header is also worked
 * out elsewhere, to find or drop the same skill.
 */
import { longestInstructions } from "../parse-skill-markdown.ts";
import type { NetworkSuccessAssertion, PlaybookStep, SitePlaybook } from "../../playbooks/playbook-types.ts";

type LearnedWorkflow = Pick<SitePlaybook, "domain" | "urlPathPattern" | "intentCategory" | "intentSummary"> & {
  steps: readonly PlaybookStep[];
  network2xxPatterns: readonly NetworkSuccessAssertion[];
};

const mostAnswers = 4;
const mostKeywords = 8;

/**
 * "shop.test" with "export-invoices" gives "learned_shop_test_export_invoices". The path has no
 * part in it, so workflows of one category on different pages of a domain share an id. Another
 * form here would no longer match packs kept under the old one.
 */
export function learnedSkillId(domain: string, intentCategory: string): string {
  const plain = (text: string) => text.replace(/[^a-z\d]+/gi, "_");
  return `learned_${plain(domain)}_${plain(intentCategory).slice(0, 32)}`.toLowerCase();
}

/** A learned workflow as a SKILL.md; "" for one that would lose its end there. */
export function generateSkillMarkdown({ domain, urlPathPattern, intentCategory, intentSummary, steps, network2xxPatterns }: LearnedWorkflow): string {
  const instructions = [
    ...steps.map((step, index) => `- Step ${index + 1}: ${step.action.toUpperCase()} ${describeTarget(step)}`),
    ...network2xxPatterns.slice(0, mostAnswers).map(({ method, pathPattern, statusCode }) => {
      return `- Expected API completion: ${method} ${pathPattern} -> HTTP ${statusCode}`;
    }),
  ].join("\n");
  // Measures the list alone, without the header.
  if (instructions.length > longestInstructions) return "";
  const words = `${intentCategory} ${intentSummary}`.toLowerCase().split(/[^a-z\d]+/).filter((word) => word.length >= 4);
  // Only the first segment of the path is kept: "/clients/:id" gives "/clients".
  return [
    "---",
    `id: ${learnedSkillId(domain, intentCategory)}`,
    `title: Learned ${domain} Workflow (${intentCategory})`,
    `description: Verified ARIA + HTTP 2xx playbook for ${domain}${urlPathPattern}`,
    `domains: ${domain}`,
    `paths: /${urlPathPattern.split("/")[1] ?? ""}`,
    `keywords: ${[...new Set(words)].slice(0, mostKeywords).join(", ") || "workflow, navigation"}`,
    "---",
    instructions,
  ].join("\n");
}

/**
 * A role counts only together with its name; after that come the visible text, the selector, the
 * address, the key and at last the action itself.
 */
function describeTarget({ action, ariaRole, ariaName, exactText, cssSelector, targetUrlPattern, key, testIdSelector }: PlaybookStep): string {
  const named = ariaRole && ariaName ? `${ariaRole} "${ariaName}"` : exactText && `"${exactText}"`;
  const target = named || cssSelector || targetUrlPattern || key || action;
  return target + (testIdSelector ? ` (selector ${testIdSelector})` : "");
}

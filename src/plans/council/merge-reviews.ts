/*
 * Folds the answers of several reviewers into a single review of the plan. mergeReviews first
 * groups findings that describe the same flaw, then takes the worst verdict and averages the
 * scores, and hands both findings and verdict to the fallback chart where no seat drew one. Texts
 * from the seats are joined or cut down to a few distinct ones, in the order of the results.
 * Nothing is kept between calls, so the merge can be run again from the full list whenever another
 * answer arrives.
 */
import { counted } from "#common/text/counted.ts";
import type { CouncilFinding, CouncilLeg, CouncilLegResult, CouncilRun } from "./council-types.ts";
import { stackCategoryOf, trustIn } from "./learning/reviewer-reliability.ts";
import { buildFallbackFindingsFlowchart } from "./papers/council-diagram.ts";
import { compareWords, saysTheSame } from "./says-the-same.ts";

/**
 * The order is the ranking: worst() and the sorting compare positions, so a new grade must stand
 * between its milder and its graver neighbour.
 */
const severities = ["low", "medium", "high", "critical"] as const;
const verdicts = ["APPROVED", "WARNINGS", "CRITICAL"] as const;
const mostStrengths = 6;
const mostRows = 8;
/**
 * With fewer words than this to compare, two traps count as one flaw only if their sections agree
 * too.
 */
const fewestWords = 3;

interface Opinion {
  finding: CouncilFinding;
  by: CouncilLegResult;
}
/** What all seats say of one flaw. The first of them words it. */
type RaisedFinding = readonly [Opinion, ...Opinion[]];

type MergedReviews = Pick<
  CouncilRun,
  "verdict" | "readinessScore" | "findings" | "executiveBrief" | "mermaidDiagram" | "logicBlueprintMarkdown" | "comparisonRows" | "strengths"
>;

/** What the seats have said so far, as one review. Findings keep their ids when another answer comes in. */
export function mergeReviews(
  { planTitle, planSlug, legs }: Pick<CouncilRun, "planTitle" | "planSlug" | "legs">, results: readonly CouncilLegResult[],
): MergedReviews {
  // Comes before the rest, as the fallback chart draws these merged findings and not the raw ones.
  const findings = mergeFindings(results, planSlug, legs);
  const verdict = worst(verdicts, results.map(verdictOf));
  // Seats without a score drop out and don't count as 0, while a real 0 stays in. Scores of 60 and
  // 75 give 67.5, shown as 68; with no score at all the result is undefined.
  const scores = results.flatMap(({ readinessScore }) => readinessScore ?? []);
  return {
    verdict,
    readinessScore: scores.length > 0 ? Math.round(scores.reduce((sum, score) => sum + score, 0) / scores.length) : undefined,
    findings,
    executiveBrief: results.flatMap(({ targetId, summary }) => (summary ? `**${labelOf(legs, targetId)}:** ${summary}` : [])).join("\n\n"),
    mermaidDiagram: results.find(({ mermaidDiagram }) => mermaidDiagram)?.mermaidDiagram
      ?? buildFallbackFindingsFlowchart(planTitle, findings, verdict),
    logicBlueprintMarkdown: results.find(({ logicBlueprintMarkdown }) => logicBlueprintMarkdown)?.logicBlueprintMarkdown,
    comparisonRows: firstOfEach(results.flatMap(({ comparisonRows }) => comparisonRows), ({ aspect }) => aspect).slice(0, mostRows),
    strengths: firstOfEach(results.flatMap(({ strengths }) => strengths), (strength) => strength).slice(0, mostStrengths),
  };
}

/** The worst come first, then what most seats have raised, then what those say whom the owner trusts. */
function mergeFindings(results: readonly CouncilLegResult[], planSlug: string, legs: readonly CouncilLeg[]): CouncilFinding[] {
  // Each finding carries the result object it came from, since later steps need to know whose it
  // is.
  const opinions = results.flatMap((by) => by.findings.map((finding) => ({ finding, by })));
  const stackCategory = stackCategoryOf(planSlug);
  // Order matters here: the earliest opinion of a flaw opens its group and gives the merged
  // finding its id and words. A group has at least one opinion, so Math.max below has something to
  // work on.
  return opinions.reduce<RaisedFinding[]>(addOpinion, [])
    .map((raised) => ({
      raised,
      severity: worst(severities, raised.map(({ finding }) => finding.severity)),
      trust: Math.max(...raised.map(({ by }) => trustIn({ ...by, stackCategory }))),
    }))
    .toSorted((one, other) =>
      severities.indexOf(other.severity) - severities.indexOf(one.severity)
      || other.raised.length - one.raised.length
      || other.trust - one.trust)
    .map(({ raised, severity }) => ({
      ...raised[0].finding,
      severity,
      agreementRatioLabel: `${raised.length} of ${counted(results.length, "reviewer")}`,
      disagreementNote: otherViews(raised, severity, legs),
    }));
}

/**
 * Adds the opinion to the first group that means the same flaw, or opens a new one. The opinion
 * goes to the end of a copied group, so the first one stays first.
 */
function addOpinion(known: RaisedFinding[], opinion: Opinion): RaisedFinding[] {
  // A seat can't join a group twice, which keeps "2 of 3 reviewers" a count of seats. The
  // comparison is by object identity, so a result must not be copied between the steps. New
  // opinions are measured against the group's first wording only.
  const isMeant = (raised: RaisedFinding) => !raised.some(({ by }) => by === opinion.by) && isSameFlaw(raised[0].finding, opinion.finding);
  const index = known.findIndex(isMeant);
  const raised = known[index];
  return raised ? known.with(index, [...raised, opinion]) : [...known, [opinion]];
}

/** "No tests" says too little to be the same flaw in two sections. */
function isSameFlaw(one: CouncilFinding, other: CouncilFinding): boolean {
  const { isSame, count } = compareWords(one.trap, other.trap);
  return isSame && (count >= fewestWords || saysTheSame(one.sectionRef, other.sectionRef));
}

/**
 * Tells where seats differ from the merged finding, or gives undefined where they agree, so that
 * no empty note is shown.
 */
function otherViews([first, ...others]: RaisedFinding, severity: CouncilFinding["severity"], legs: readonly CouncilLeg[]): string | undefined {
  // The first seat may be among the milder ones: if it says medium and the second says high, the
  // finding becomes high and the note says that the first rates it medium.
  const milder = [first, ...others].filter(({ finding }) => finding.severity !== severity);
  const otherFixes = others.filter(({ finding }) => !saysTheSame(finding.concreteFix, first.finding.concreteFix));
  return [
    ...milder.map(({ finding, by }) => `${labelOf(legs, by.targetId)} rates it ${finding.severity}.`),
    ...otherFixes.map(({ finding, by }) => `${labelOf(legs, by.targetId)} would fix it so: ${finding.concreteFix}`),
  ].join(" ") || undefined;
}

/**
 * Ignores case when comparing but returns the first item as it was written: "Small" and "small"
 * leave "Small".
 */
function firstOfEach<Item>(items: readonly Item[], nameOf: (item: Item) => string): Item[] {
  const names = items.map((item) => nameOf(item).toLowerCase());
  return items.filter((_, index) => names.indexOf(names[index] ?? "") === index);
}

/** Where a seat gave no verdict, its findings do. */
function verdictOf({ verdict, findings }: CouncilLegResult): CouncilRun["verdict"] {
  if (verdict) return verdict;
  if (findings.some(({ severity }) => severity === "critical")) return "CRITICAL";
  return findings.length > 0 ? "WARNINGS" : "APPROVED";
}

function worst<Grade extends string>(grades: readonly Grade[], given: readonly Grade[]): Grade {
  // WARNINGS and APPROVED have the positions 1 and 0, so WARNINGS wins. The extra 0 makes an empty
  // list, or a grade that isn't in the list, end at the mildest grade instead of at no grade.
  return grades[Math.max(0, ...given.map((grade) => grades.indexOf(grade)))] as Grade;
}

/**
 * The id stands in for a seat that is no longer among the legs.
 */
function labelOf(legs: readonly CouncilLeg[], targetId: string): string {
  return legs.find((leg) => leg.targetId === targetId)?.label ?? targetId;
}

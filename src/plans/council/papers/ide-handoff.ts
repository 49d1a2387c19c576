/*
 * Hands the findings that the owner kept to the coding program in the plan's project.
 * sendIdeHandoff settles the folder, has buildFilteredIdeHandoff write the Markdown and a short
 * prompt, saves the file, and only then records the owner's choice and asks a program to read it.
 * The prompt names the file instead of repeating it, so the file name must be formed from the same
 * run in both places. No folder or a failed write ends the hand-off with an error, whereas a
 * program that can't be reached doesn't.
 */
import { scrubSensitiveText } from "#common/guards/data-safety/scrub-sensitive-text.ts";
import type { BridgeProgram } from "#common/operations/bridge-operations.ts";
import type { Outcome } from "#common/operations/operation-types.ts";
import type { PlanArtifact } from "#common/plans/plan-record.ts";
import { fenceAround } from "#common/text/code-fence.ts";
import { counted } from "#common/text/counted.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { findCodingProgram } from "#projects/coder/coding-programs.ts";
import { projectInFolder } from "#projects/hub/project-in-folder.ts";
import { reviewFilePath, saveReviewFile } from "../../project/review-file.ts";
import { fetchPlanArtifact } from "../../store/fetch-plan.ts";
import { copyInProject } from "../../store/plan-prompt.ts";
import type { CouncilFinding, CouncilRun } from "../council-types.ts";
import { noteHelpfulRules } from "../learning/living-checklist.ts";
import { recordReviewerReliability, stackCategoryOf } from "../learning/reviewer-reliability.ts";
import { councilFileName, findingDetail, findingHeading } from "./council-archive.ts";

interface HandoffRequest {
  run: CouncilRun;
  /** The findings that the owner keeps; he rejects all others. */
  checkedIds: readonly string[];
  /**
   * Trimmed before use; a blank note leaves neither a section in the file nor a sentence in the
   * prompt.
   */
  ownerNote?: string;
  /** The answers that the owner pinned, one text for each question with its answer. */
  pinnedFollowUpNotes?: readonly string[];
  /** Where the plan lies in the project; "" where it doesn't. */
  planFile?: string;
}

interface FilteredIdeHandoff {
  markdown: string;
  checkedCount: number;
  rejectedCount: number;
  /** Tells the coding program to read the file. */
  idePointerPrompt: string;
}

/**
 * What remains to be told once the file is written: where it lies, and who will read it.
 */
interface SentHandoff extends FilteredIdeHandoff {
  path: string;
  /** Who was asked to read it; null where no program is connected. */
  reader: Pick<BridgeProgram, "label" | "isConnected"> | null;
}

/** Writes what the owner kept into the plan's project, and has the coding program there read it. */
export async function sendIdeHandoff(request: HandoffRequest): Promise<Outcome<SentHandoff>> {
  // Fetched first, because the plan may know a newer folder than the run does.
  const plan = await fetchPlanArtifact(request.run.planSlug, request.run.companyEntityId);
  const run = { ...request.run, projectPath: folderNow(request.run, plan) };
  if (!run.projectPath) return { ok: false, error: "This plan belongs to no project, so there is no folder for the hand-off." };
  // The plan's file is named only if it lies in the folder that gets the hand-off; from another
  // project the program would look for it in vain.
  const planFile = plan && plan.projectPath === run.projectPath ? copyInProject(plan) : "";
  const handoff = buildFilteredIdeHandoff({ ...request, planFile });
  // Uses the same kind, slug and version as the prompt, so the prompt points at this very file.
  const saved = await saveReviewFile(run.projectPath, councilFileName("handoff", run), handoff.markdown);
  if (!saved.ok) return { ok: false, error: `The hand-off could not be written: ${saved.error}` };
  // Stands after the check, so a failed write teaches nothing about rules or reviewers.
  rememberChoice(request, handoff);
  // saved brings ok and the path. The program is asked last, when the file that it is to read
  // exists.
  return { ...saved, ...handoff, reader: await askToRead(run, handoff) };
}

/** The project's folder may have been moved since the review: then the plan knows where it is. */
function folderNow({ projectPath }: CouncilRun, plan: PlanArtifact | null): string | undefined {
  // A run without a folder stays without one, even if the plan has one by now. A folder that still
  // belongs to a project is kept; otherwise the plan's folder is taken, and the old one only if
  // the plan has none.
  return !projectPath || projectInFolder(projectPath) ? projectPath : (plan?.projectPath ?? projectPath);
}

/**
 * A program that is known but not connected still counts as a reader: the request is open and
 * waits for it.
 */
export function describeReader(reader: SentHandoff["reader"]): string {
  if (!reader) return "No coding program is connected that could read it.";
  return reader.isConnected ? `${reader.label} was asked to read it.` : `${reader.label} gets it to read as soon as it takes tasks again.`;
}

/** As a question: it is to build nothing. */
async function askToRead({ projectPath = "", planTitle }: CouncilRun, { idePointerPrompt }: FilteredIdeHandoff): Promise<SentHandoff["reader"]> {
  const shell = getShellBridge();
  try {
    // Without a shell, or without its state, the list of programs is empty and the search has
    // nothing to go through.
    const program = findCodingProgram((await shell?.bridgeGetState?.())?.programs ?? [], projectPath);
    if (!program || !shell?.bridgePostMessage) return null;
    // The prompt may quote the owner's note, which can hold anything he typed, so it is scrubbed
    // before it is posted.
    const { scrubbedText: content } = scrubSensitiveText(idePointerPrompt);
    const title = `What reviewers say of “${planTitle}”`;
    await shell.bridgePostMessage({
      sender: "daravor", type: "ask_zerudoravoz", title, content, projectPath, status: "open",
      // Another program that has the project open, too, may come first.
      ...(program.isConnected && { targetPlatform: program.platform }),
    });
    return program;
  } catch {
    // The file is already written at this point, so a failing bridge costs only the request and
    // not the hand-off.
    return null;
  }
}

/**
 * Builds both texts without saving or sending anything, so it can be called for its result alone.
 */
export function buildFilteredIdeHandoff({ run, checkedIds, ownerNote = "", pinnedFollowUpNotes = [], planFile }: HandoffRequest): FilteredIdeHandoff {
  const { planTitle, version, planHash, verdict, findings } = run;
  // Kept findings stay in the order of the run, not in that of the ticks, and an id that no
  // finding has is ignored. Together with the rejected ones they make up the whole list, so "1/2"
  // means one kept and one rejected.
  const kept = findings.filter(({ id }) => checkedIds.includes(id));
  const rejected = findings.filter(({ id }) => !checkedIds.includes(id));
  // Blank notes go before the counting, so the number in the heading matches the numbered turns.
  const notes = pinnedFollowUpNotes.map((note) => note.trim()).filter(Boolean);
  const turns = counted(notes.length, "turn");
  const note = ownerNote.trim();
  const brief = run.executiveBrief.trim();
  // Each optional part spreads either its lines or nothing, and brings its own blank line along.
  const markdown = [
    `# Filtered Plan Review Handoff — ${planTitle} (v${version})`,
    "",
    "> **CRITICAL INSTRUCTION — STRICT REVIEW ONLY (DO NOT WRITE CODE OR EXECUTE BUILDS YET)**",
    `> Review the owner-selected findings below against \`${planTitle}\` (SHA \`${planHash.slice(0, 12)}\`) and report back with your engineering assessment and any recommended plan updates.`,
    // Programs search no hidden folders.
    ...(planFile ? [`> The plan lies in \`${planFile}\`.`] : []),
    "",
    ...(note ? ["## Owner Note", note, ""] : []),
    ...(brief ? ["## Executive Brief", brief, ""] : []),
    `## Approved Findings to Evaluate (${kept.length}/${findings.length})`,
    ...(kept.length > 0 ? kept.flatMap(findingLines) : [`- Owner selected 0 findings (overall verdict: ${verdict}).`, ""]),
    ...(notes.length > 0 ? [`## Direct Reviewer Q&A Conversation (${turns} — Evaluate Alongside Findings)`] : []),
    ...notes.flatMap((text, index) => [`### Q&A Turn ${index + 1}`, text, ""]),
    ...(rejected.length > 0 ? ["## Explicitly Rejected by Owner — Do Not Implement or Re-Argue"] : []),
    ...rejected.map(({ sectionRef, trap }) => `- ~~${sectionRef}: ${firstCharacters(trap, 140)}~~`),
    ...(rejected.length > 0 ? [""] : []),
  ].join("\n");
  // These pieces are "" when there is nothing to tell. One pinned answer and one rejected finding
  // give "1/2 owner-selected items + 1 Reviewer Q&A turn, 1 explicitly excluded".
  const talk = notes.length > 0 ? ` + ${counted(notes.length, "Reviewer Q&A turn")}` : "";
  const excluded = rejected.length > 0 ? `, ${rejected.length} explicitly excluded` : "";
  const both = notes.length > 0 ? "both the findings and the Reviewer Q&A discussion, plus " : "";
  // Forbids building at the very start, as the program may read the prompt before it opens the
  // file.
  const idePointerPrompt = `[VYRA BOT PLAN REVIEW — REVIEW ONLY, DO NOT BUILD] Read ${reviewFilePath(councilFileName("handoff", run))} (Verdict: ${verdict}, ${kept.length}/${findings.length} owner-selected items${talk}${excluded}) and reply with your assessment of ${both}anything we missed.${note && ` Owner note: "${note}"`}`;
  return { markdown, checkedCount: kept.length, rejectedCount: rejected.length, idePointerPrompt };
}

/**
 * Differs from the archive's version in its labels, and in that it quotes the snippet.
 */
function findingLines(finding: CouncilFinding, index: number): string[] {
  // The fence is worked out from the snippet that it has to enclose.
  const fence = fenceAround(finding.codeOrSpecSnippet ?? "");
  return [
    findingHeading(finding, index),
    `- **Trap:** ${finding.trap}`,
    findingDetail("Logic Trace (Why It Breaks)", finding.whyItBreaks),
    `- **Proposed Fix:** ${finding.concreteFix}`,
    findingDetail("Verification Check", finding.verificationStep),
    finding.codeOrSpecSnippet ? [fence, finding.codeOrSpecSnippet, fence].join("\n") : "",
    findingDetail("Tradeoff / Alternate View", finding.disagreementNote),
    "",
  ];
}

/** Every seat answers for the whole run. */
function rememberChoice({ run, checkedIds }: HandoffRequest, { checkedCount, rejectedCount }: FilteredIdeHandoff): void {
  // Passes on only the traps of ticked findings, with the time at which the run began.
  noteHelpfulRules(run.findings.flatMap(({ id, trap }) => (checkedIds.includes(id) ? trap : [])), run.startedAt);
  // With two findings kept and one rejected, each seat is booked with 2 and 1, whoever raised
  // them.
  for (const { modelId, roleLens } of run.legResults) {
    recordReviewerReliability({ modelId, roleLens, stackCategory: stackCategoryOf(run.planSlug), keptCount: checkedCount, rejectedCount });
  }
}

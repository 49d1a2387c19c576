/*
 * Keeps what was last inspected in each session and, if the session's goal asks for something like
 * it to be built, makes a proposal of where and under what name. Keeping a target stores it first,
 * then checks the goal, and returns the hints that the model gets along with its findings. A
 * proposal can also be built directly, for instance with a summary of gaps. Announcing a report is
 * a separate step that only sends window events.
 */
import { slugOf } from "#common/text/slug-of.ts";
import { getSessionIntentClassification } from "#conversation/intent/session-intent.ts";
import { getXrayMode } from "#conversation/limits/xray-mode.ts";
import { chatFact } from "#conversation/session/chat-fact.ts";
import { getPinnedGoal } from "#conversation/session/session-prompts.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";
import type { XRayProposal, XRayTargetSnapshot } from "./xray-proposal.ts";
import { detectXRayCue, keepXRayProposal } from "./xray-scope.ts";

const inspectedTargets = chatFact<XRayTargetSnapshot | undefined>(undefined);

export function getXRayTarget(sessionId: string): XRayTargetSnapshot | undefined {
  return inspectedTargets.get(sessionId);
}

/** Where the owner wants the like built, he is asked what of it, and where. Gives what the model has to know of that. */
export function keepXRayTarget(target: XRayTargetSnapshot, project: ProjectRecord | null): string {
  inspectedTargets.set(target.sessionId, target);
  // Without a wish to build, the model gets only the hints on further tools, and no proposal is
  // made.
  if (!getPendingXRayGate(target.sessionId)) return nextSteps;
  buildXRayProposal(target, project);
  return `${nextSteps}\n${cardFollows}`;
}

/** Later steps aren't told of these tools again. */
const nextSteps = `• Other pages or programs: {"tool":"xray_inspect_web","url":"…"}, {"tool":"xray_inspect_binary","filePath":"…"}. What of it the owner's project lacks: {"tool":"xray_compare_project_gap"}`;
const cardFollows = "• A card below your reply asks the owner what of it he wants built. Sum up what you found, and build nothing before he has chosen.";

/** Null where nothing is to be built so far. */
function getPendingXRayGate(sessionId: string): { intentKind: string } | null {
  const isRecon = getSessionIntentClassification(sessionId)?.kind === "xray_architecture_recon";
  // A false becomes undefined here, as if the argument had been left out; only a chat classified
  // as such an inspection passes true.
  const { kind } = detectXRayCue(getPinnedGoal(sessionId), isRecon || undefined);
  // Wanting something explained isn't wanting it built, so it opens no gate either.
  return kind === "none" || kind === "explain" ? null : { intentKind: kind };
}

/** The card for it comes with the reply. */
export function buildXRayProposal(target: XRayTargetSnapshot, project: ProjectRecord | null, gapAnalysisSummary?: string): XRayProposal {
  // The proposal takes over all the findings except the time of capture.
  const { capturedAt: _, ...findings } = target;
  const { sessionId, targetLabel } = findings;
  // The goal is read again here, since this function can be called without keepXRayTarget.
  const wantsNewProject = getPendingXRayGate(sessionId)?.intentKind === "clone_new_project";
  // Merging is recommended only if there is a project with a path and the goal doesn't ask for a
  // new one. The names for a new project are filled in either way, so the owner can still choose
  // that.
  const proposal: XRayProposal = {
    ...findings,
    proposalId: `xray_prop_${Date.now().toString(36)}`,
    ...(gapAnalysisSummary && { gapAnalysisSummary }),
    recommendedDestination: wantsNewProject || !project?.path ? "scaffold_new_project" : "merge_active_project",
    ...(project && { activeProjectId: project.id, activeProjectName: project.name, activeProjectPath: project.path }),
    suggestedNewProjectName: `${plainLabel(targetLabel)} Rebuild`,
    suggestedNewProjectPath: `C:\\Projects\\${slugifyTargetLabel(targetLabel)}-rebuild`,
    defaultXRayMode: getXrayMode(),
  };
  keepXRayProposal(proposal);
  return proposal;
}

function plainLabel(label: string): string {
  const [name = ""] = label.replace(/\.(?:exe|dll|asar|apk)$/i, "").replace(/^(?:https?:\/\/)?(?:www\.)?/i, "").split("/");
  return name.slice(0, 32);
}

function slugifyTargetLabel(label: string): string {
  // Cutting at 48 may leave a hyphen at the end, which would double the one before "rebuild", so
  // hyphens are trimmed after the cut. If nothing is left, the folder is "app-rebuild".
  return slugOf(label, "-").slice(0, 48).replace(/^-|-$/g, "") || "app";
}

/** Shows the report beside the chat, unless the chat is about something else. */
export function announceXRayReport(kind: "web" | "binary", sessionId: string): void {
  const intent = getSessionIntentClassification(sessionId);
  // A session without a classification still gets its report shown; only one classified as
  // something else stops it.
  if (intent && intent.kind !== "xray_architecture_recon") return;
  // The owner may be writing something in another panel.
  const request = { tab: "xray", subTab: kind === "binary" ? "binary" : "tokens", preferSplitIfPlatformActive: true } as const;
  sendWindowEvent("daravor-open-right-dock", request);
  sendWindowEvent("daravor-xray-report-updated", { kind, timestamp: Date.now() });
}

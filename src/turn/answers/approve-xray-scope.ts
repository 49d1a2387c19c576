import { companyIdentityOf } from "#common/projects/company-identity.ts";
import { counted } from "#common/text/counted.ts";
import { oneLine } from "#common/text/one-line.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { withAttachedContext } from "#conversation/reply/pill-block.ts";
import { setExecutionMode } from "#conversation/limits/execution-mode.ts";
import { escapeOutsideText, noteOutsideWords } from "#conversation/limits/untrusted-data.ts";
import { chatStore, messagesHere } from "#conversation/session/chat-store.ts";
import { newMessageId } from "#conversation/session/message-id.ts";
import { projectOnScreen } from "#projects/chats/project-on-screen.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { isSameName, normalizeProjectPath } from "#projects/hub/project-names.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";
import type { XRayProposal, XRayScopeApproval } from "#workbench/xray/xray-proposal.ts";
import { sendChatMessage } from "../send-chat-message.ts";
import { moveChatToProject } from "../sessions/follow-chat-project.ts";

/** The owner chose what is built of an inspected app, and where: the model gets to work on it. */
export async function approveXRayScope(approval: XRayScopeApproval): Promise<void> {
  const { messageId, sessionId } = approval;
  if (!messageId) return;
  const proposal = markAsApproved(approval);
  if (approval.destinationMode === "explain_only") return;
  let project: ProjectRecord | null;
  try {
    project = await openDestination(approval, proposal);
  } catch (error) {
    return tellFailure(approval, reasonOf(error));
  }
  if (project) moveChatToProject(sessionId, project);
  const placed = { ...approval, destinationPath: project?.path || approval.destinationPath, projectName: project?.name || approval.projectName };
  if (placed.destinationPath !== approval.destinationPath) markAsApproved(placed);
  const { writeScopeSpecification, specificationFile } = await import("#workbench/xray/scope-specification.ts");
  const hasSpecification = proposal !== undefined && (await writeScopeSpecification(placed.destinationPath, proposal, approval));
  setExecutionMode("act");
  const ownersWords = buildPrompt(placed, project);
  const scope = describeScope(approval, hasSpecification ? specificationFile : "");
  noteOutsideWords(sessionId, approval.targetUrlOrPath, scope);
  await sendChatMessage(withAttachedContext(ownersWords, scope), undefined, {
    sessionId, ownersWords, compactDisplayLabel: `✅ Approved: build ${counted(approval.selectedFeatures.length, "feature")} of ${oneLine(approval.targetLabel)}`,
  });
}

/** Else the like would be built into whatever project is open. The owner may try again. */
function tellFailure({ messageId, sessionId }: XRayScopeApproval, reason: string): void {
  changeProposal(messageId, (proposal) => {
    const { approvedAt: _, ...open } = proposal;
    return open;
  });
  const content = `⚠️ Nothing is built: ${reason}`;
  chatStore.appendMessages(sessionId, { id: newMessageId("a"), role: "assistant", content, timestamp: Date.now() });
}

function markAsApproved(approval: XRayScopeApproval): XRayProposal | undefined {
  return changeProposal(approval.messageId, (proposal) => ({
    ...proposal,
    approvedAt: Date.now(),
    approvedDestinationMode: approval.destinationMode,
    approvedDestinationPath: approval.destinationPath,
    approvedXRayMode: approval.xrayMode,
    approvedFeatureIds: approval.selectedFeatureIds,
  }));
}

function changeProposal(messageId: string, change: (proposal: XRayProposal) => XRayProposal): XRayProposal | undefined {
  let changed: XRayProposal | undefined;
  for (const chat of chatStore.getState().sessions) {
    const proposal = messagesHere(chat).find((message) => message.id === messageId)?.xrayScopeProposal;
    if (!proposal) continue;
    changed = change(proposal);
    chatStore.patchMessage(chat.id, messageId, { xrayScopeProposal: changed });
  }
  return changed;
}

/** The project that the work belongs to. A new one is there before the work begins, so that all of it lands in its folder. Rejects with a reason for the owner. */
async function openDestination(approval: XRayScopeApproval, proposal: XRayProposal | undefined): Promise<ProjectRecord | null> {
  const { destinationMode, destinationPath, projectId, projectName } = approval;
  if (destinationMode === "merge_active_project") {
    // The studio turns to it with its chat: a task may be at work for another.
    const project = projectHub.findProject(projectId ?? "");
    if (projectId && !project) throw new Error(`The project "${projectName}" is no longer there.`);
    return project;
  }
  const name = freeName(projectName);
  // The folder that was suggested is nobody's wish: the studio knows where its projects lie.
  if (destinationPath !== proposal?.suggestedNewProjectPath) {
    const known = projectHub.getState().projects.find(({ path }) => path && normalizeProjectPath(path) === normalizeProjectPath(destinationPath));
    return known ?? projectHub.upsertProjectFromIdentityLock({ projectName: name, projectPath: destinationPath });
  }
  // A task may keep the browser with another company.
  const { companyEntityId, companyDisplayName: companyName } = companyIdentityOf(projectOnScreen());
  const created = await projectHub.createNewProject({ name }, { companyEntityId, companyName });
  if (!created.ok) throw new Error(created.error);
  return created.project;
}

/** A project that is there already must not move into the new folder. */
function freeName(name: string): string {
  const isTaken = (some: string) => projectHub.getState().projects.some((project) => isSameName(project.name, some));
  let free = name;
  for (let number = 2; isTaken(free); number++) free = `${name} ${number}`;
  return free;
}

/** A program's file may be called by a whole sentence. */
const plainName = /^[\w.:-]{1,80}$/;

/** What the owner says with his click, so nothing of the inspected app stands in it. */
function buildPrompt({ targetLabel, destinationMode, destinationPath, projectName, xrayMode }: XRayScopeApproval, project: ProjectRecord | null): string {
  const executionMode = (project ?? projectOnScreen())?.workspaceState.executionMode ?? "director";
  const destination = destinationMode === "merge_active_project"
    ? `Merge into Existing Project "${projectName}" (${destinationPath})`
    : `Scaffold New Project "${projectName}" at ${destinationPath}`;
  return [
    "[✅ X-RAY SCOPE APPROVED]",
    `Target Inspected: ${plainName.test(targetLabel) ? targetLabel : "the app described below"}`,
    `Approved Destination: ${destination}`,
    `Architecture Mode: ${xrayMode === "ui_clone_extend" ? "🧬 1:1 UI Clone & Extend Mode" : "🛡️ Clean-Room Spec Rebuild Mode"}`,
    `Proceed now using the active workspace's Coding Execution Mode (${executionMode}) and confine all writes strictly inside "${destinationPath}".`,
  ].join("\n");
}

/** What the app says of itself. */
function describeScope({ targetUrlOrPath, selectedFeatures }: XRayScopeApproval, specificationFile: string): string {
  return [
    `[@xray Approved Features to Build] (${targetUrlOrPath}), by the names that the app itself has for them:`,
    ...selectedFeatures.map(({ label, description }, index) => `${index + 1}. ${label} (${description})`),
    specificationFile && `What is known of the app stands in ${specificationFile}.`,
  ].filter(Boolean).map((line) => escapeOutsideText(oneLine(line))).join("\n");
}

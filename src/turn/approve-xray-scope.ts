/*
 * Turns the owner's choice about an inspected app into a prompt for the model. The choice is first
 * written onto the message that proposed it, then the project is selected and the chat moved to
 * it, if he merges into an existing one. After that the mode is set to "act" and the prompt sent.
 * The order matters, because the prompt names the execution mode of the project that is active
 * when it is built.
 */
import { setExecutionMode } from "#conversation/limits/execution-mode.ts";
import { chatStore, getCurrentChatSessionId } from "#conversation/session/chat-store.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import type { XRayScopeApproval } from "#workbench/xray/xray-proposal.ts";
import { sendChatMessage } from "./send-chat-message.ts";
import { moveChatToProject } from "./sessions/follow-chat-project.ts";

/** The owner chose what is built of an inspected app, and where: the model gets to work on it. */
export async function approveXRayScope(approval: XRayScopeApproval): Promise<void> {
  if (!approval.messageId) return;
  markAsApproved(approval);
  const { destinationMode, projectId } = approval;
  // An explanation needs no building: the choice stays noted on the proposal, but neither mode nor
  // project changes and nothing is sent.
  if (destinationMode === "explain_only") return;
  const project = destinationMode === "merge_active_project" && projectId ? await projectHub.selectProject(projectId) : null;
  if (project) moveChatToProject(getCurrentChatSessionId(), project);
  setExecutionMode("act");
  await sendChatMessage(buildPrompt(approval));
}

function markAsApproved(approval: XRayScopeApproval): void {
  const { messageId } = approval;
  // The approval names the message but not its chat, so the sessions are searched for it.
  for (const { id, messages } of chatStore.getState().sessions) {
    const proposal = messages.find((message) => message.id === messageId)?.xrayScopeProposal;
    if (!proposal) continue;
    // The proposal is spread first, so that what was proposed stays beside what was approved.
    chatStore.patchMessage(id, messageId, {
      xrayScopeProposal: {
        ...proposal,
        approvedAt: Date.now(),
        approvedDestinationMode: approval.destinationMode,
        approvedDestinationPath: approval.destinationPath,
        approvedXRayMode: approval.xrayMode,
        approvedFeatureIds: approval.selectedFeatureIds,
      },
    });
  }
}

function buildPrompt(approval: XRayScopeApproval): string {
  const { targetLabel, targetUrlOrPath, destinationMode, destinationPath, projectName, xrayMode, selectedFeatures } = approval;
  // Without an active project, as may be with a new one, the prompt says "director".
  const executionMode = projectHub.getActiveProject()?.workspaceState.executionMode ?? "director";
  const destination = destinationMode === "merge_active_project"
    ? `Merge into Existing Project "${projectName}" (${destinationPath})`
    : `Scaffold New Project "${projectName}" at ${destinationPath}`;
  return [
    "[✅ X-RAY SCOPE APPROVED]",
    `Target Inspected: ${targetLabel} (${targetUrlOrPath})`,
    `Approved Destination: ${destination}`,
    `Architecture Mode: ${xrayMode === "ui_clone_extend" ? "🧬 1:1 UI Clone & Extend Mode" : "🛡️ Clean-Room Spec Rebuild Mode"}`,
    "Approved Features to Build:",
    ...selectedFeatures.map(({ label, description }, index) => `${index + 1}. ${label} (${description})`),
    `Proceed now using the active workspace's Coding Execution Mode (${executionMode}) and confine all writes strictly inside "${destinationPath}".`,
  ].join("\n");
}

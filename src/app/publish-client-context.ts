import { botManager } from "#bots/manager/bot-manager.ts";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { chatStore, messagesHere, whenChatsAreThere } from "#conversation/session/chat-store.ts";
import { tokenUsageMeter } from "#models/metering/token-usage-meter.ts";
import { shownProject } from "#projects/chats/project-on-screen.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { rosterEntryOf } from "#bots/manager/roster-progress.ts";
import { missionControlService } from "#workbench/mission/mission-control-service.ts";
import type { RemoteClientContext } from "#workbench/mission/remote-client-context.ts";

const mostEntries = 24;

/** Keeps mission control, and with it the owner's phone, informed of this window. Gives back what ends that. */
export function publishRemoteClientContext(): () => void {
  const stops = [
    whenChatsAreThere(publish),
    ...[projectHub, shownProject, botManager].map((service) => service.subscribe(publish)),
    // While a reply streams in, the meter changes with every piece; what it cost is known at the end.
    tokenUsageMeter.subscribe(({ liveStream }) => void (liveStream.active || publish())),
  ];
  return () => stops.forEach((stop) => stop());
}

function publish(): void {
  try {
    missionControlService.updateRemoteClientContext(describeWindow());
  } catch (error) {
    console.warn("[DaraVor Mission] What the phone shows is out of date.", error);
  }
}

function describeWindow(): RemoteClientContext {
  const { projects } = projectHub.getState();
  const activeProjectId = shownProject.getState()?.id;
  return {
    availableProjects: projects.slice(0, mostEntries).map(({ id, name, companyName }) => ({
      id,
      name: companyName ? `${companyName} · ${name}` : name,
      active: id === activeProjectId,
    })),
    projectPathById: Object.fromEntries(projects.filter(({ path }) => path).map(({ id, path }) => [id, path])),
    swarmBots: botManager.getState().bots.slice(0, mostEntries).map(summarizeBot),
    sessionCost: sessionCost(),
    pendingPlanCard: pendingPlanCard(),
  };
}

function summarizeBot({ id, name, shortDescription, category, autonomousChecklist }: BotRecord): RemoteClientContext["swarmBots"][number] {
  const isActive = botManager.getState().activeBotId === id;
  const { percent, step, isWorking } = rosterEntryOf(autonomousChecklist, isActive);
  return {
    id,
    name: name || "Vyra Bot",
    role: shortDescription || category || "Specialist",
    status: isWorking ? "coding" : isActive ? "active" : "ready",
    activeSection: step,
    progressPct: percent,
  };
}

function sessionCost(): RemoteClientContext["sessionCost"] {
  const settings = loadSettings();
  const provider = settings.activeProvider;
  const activeModel = settings.activeModel || "gemini-3.8-flash";
  const { sessionCostUsd, remainingCreditsUsd } = tokenUsageMeter.getBurnSummary(provider, activeModel, settings);
  return { sessionUsd: sessionCostUsd, monthlyCreditsRemaining: remainingCreditsUsd, activeModel, provider };
}

function pendingPlanCard(): RemoteClientContext["pendingPlanCard"] {
  const { sessions, activeSessionId } = chatStore.getState();
  const session = sessions.find(({ id }) => id === activeSessionId) ?? sessions[0];
  for (const { planArtifacts = [] } of messagesHere(session).toReversed()) {
    const plan = planArtifacts.findLast(({ status, requiresApproval }) =>
      status === "pending_approval" || (requiresApproval && status === "draft"));
    if (!plan) continue;
    const { planId, title, version, completedSteps, totalSteps, topBullets, riskTier } = plan;
    const summary = `${completedSteps}/${totalSteps} steps complete · Awaiting owner approval`;
    return { planId, title, version, summary, bullets: topBullets.slice(0, 6), riskTier };
  }
  return undefined;
}

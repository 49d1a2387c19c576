import type { AppSettings } from "#settings/app-settings.ts";
import type { ChatMessage } from "./chat-types.ts";

export interface MessageRowProps {
  message: ChatMessage;
  settings: AppSettings;
}

/** Whether a drawn row may stay as it is, so that a long chat isn't drawn anew while one message streams in. */
export function messageRowPropsEqual(previous: MessageRowProps, next: MessageRowProps): boolean {
  return isSameRow(previous.message, next.message) && isSameLook(previous.settings, next.settings);
}

function isSameRow(previous: ChatMessage, next: ChatMessage): boolean {
  return previous === next || isEqual(rowFacts(previous), rowFacts(next));
}

function isSameLook(previous: AppSettings, next: AppSettings): boolean {
  return previous === next || (Boolean(previous && next) && isEqual(lookFacts(previous), lookFacts(next)));
}

/** All of a message that its row shows; of lists that only grow the length, and the entry that still changes. */
function rowFacts(message: ChatMessage): unknown[] {
  const plans = message.planArtifacts ?? [];
  return [
    message.id, message.content, Boolean(message.isStreaming), Boolean(message.isStopped), Boolean(message.error), Boolean(message.hasWritten), message.savedFiles?.length ?? 0, message.openedApps?.length ?? 0, message.checkedLinks?.length ?? -1, message.liveStepStatus ?? "",
    message.senderLabel ?? "", message.executedActions?.length ?? 0, message.attachments?.length ?? 0,
    message.reasoningTimeline?.length ?? 0, message.reasoningTimeline?.at(-1), message.xrayScopeProposal, message.planReviewCouncil, message.tokenUsage, Boolean(message.isColdReceipt),
    message.reasoningDurationMs ?? 0, message.liveProgress?.completed ?? -1, message.liveProgress?.total ?? -1,
    message.liveProgress?.label ?? "", plans.length,
    ...(message.architectReviews ?? []),
    ...plans.flatMap((plan) => [plan.planId, plan.version, plan.status, plan.completedSteps, plan.totalSteps, plan.updatedAt]),
  ];
}

function lookFacts(settings: AppSettings): unknown[] {
  return [
    settings.activeProvider, settings.activeModel, settings.chatFontFamily ?? "inter", settings.architectReviewDisplayMode ?? "both",
    settings.planDisplayMode ?? "both", settings.planExecutionGateMode ?? "smart_gate", settings.botPersonality,
    settings.ttsEngine, settings.geminiVoice, settings.kokoroVoice,
  ];
}

function isEqual(one: readonly unknown[], other: readonly unknown[]): boolean {
  return one.length === other.length && one.every((fact, index) => fact === other[index]);
}

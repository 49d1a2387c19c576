import { Suspense } from "react";
import { botManager } from "#bots/manager/bot-manager.ts";
import type { PlanSummary } from "#common/plans/plan-record.ts";
import { chatStore, messagesIn } from "#conversation/session/chat-store.ts";
import { plansState, progressOfChatsPlan } from "#plans/store/plan-store.ts";
import { answerRouteQuestion, retryDirectSend } from "#turn/relay/answer-route-question.ts";
import { takeBackRouteQuestion } from "#turn/relay/route-question.ts";
import { sendChatMessage } from "#turn/send-chat-message.ts";
import { dismissCrashedTask } from "#turn/stop/cut-off-task.ts";
import { resumeCrashedTask } from "#turn/stop/resume-crashed-task.ts";
import { getRunningTurn } from "#turn/turn-slot.ts";
import { turnState } from "#turn/turn-state.ts";
import { ActiveTaskBar } from "#ui/chat/cards/ActiveTaskBar.tsx";
import { CrashRecoveryBanner } from "#ui/chat/cards/CrashRecoveryBanner.tsx";
import { DirectSendRetryCard } from "#ui/chat/cards/DirectSendRetryCard.tsx";
import { RouteClarificationCard } from "#ui/chat/cards/RouteClarificationCard.tsx";
import { ApprovalCard } from "#ui/docks/browser/ApprovalCard.tsx";
import { useBrowserAgent } from "#ui/kit/hooks/use-browser-agent.ts";
import { useServiceState } from "#ui/kit/hooks/use-service-state.ts";
import { lazyPart } from "#ui/kit/lazy-part.ts";

const ProgramNotes = lazyPart(() => import("#ui/chat/cards/ProgramNotes.tsx").then((module) => module.ProgramNotes));

/** Above the messages: what the agent works on, or was cut off from. */
export function TaskNotices() {
  const task = useServiceState(botManager, ({ activeTaskArtifact }) => activeTaskArtifact);
  const crashRecovery = useServiceState(turnState, (state) => state.crashRecovery);
  const activeSessionId = useServiceState(chatStore, (state) => state.activeSessionId);
  // Another window may be at it. While another chat works, this one's task waits.
  const isBusy = useServiceState(chatStore, ({ busySessionId }) =>
    busySessionId === activeSessionId || messagesIn(activeSessionId).at(-1)?.isStreaming === true);
  const planProgress = useServiceState(plansState, () => progressOfChatsPlan(activeSessionId, isWorkedOn));
  return (
    <>
      <CrashRecoveryBanner task={crashRecovery} onResume={resumeCrashedTask} onDismiss={dismissCrashedTask} />
      <ActiveTaskBar
        task={task}
        isBusy={isBusy}
        planProgress={planProgress}
        onContinue={() => sendChatMessage("continue", undefined, { sessionId: activeSessionId })}
        onClear={() => void botManager.clearActiveTask(activeSessionId)}
      />
    </>
  );
}

/** A task that has nothing to do with the plan would seem to be half done by it. */
function isWorkedOn({ planId, updatedAt }: PlanSummary): boolean {
  const turn = getRunningTurn();
  return !turn || turn.prompt.includes(planId) || updatedAt >= turn.startedAt;
}

/** Above the composer: what waits for the owner's word. */
export function QuestionCards() {
  const { routeClarification, directSendRetry } = useServiceState(turnState);
  const hasPrograms = useBrowserAgent(({ bridgePrograms }) => bridgePrograms.length > 0);
  return (
    // Who can't see them hears of them, also while he writes and the focus stays with that.
    <div aria-live="polite" className="contents">
      <ApprovalCard />
      {hasPrograms && (
        <Suspense>
          <ProgramNotes />
        </Suspense>
      )}
      {routeClarification && (
        <RouteClarificationCard
          question={routeClarification}
          onChoose={answerRouteQuestion}
          onDismiss={() => takeBackRouteQuestion()}
        />
      )}
      {directSendRetry && (
        <DirectSendRetryCard
          message={directSendRetry}
          onRetry={retryDirectSend}
          onDismiss={() => turnState.patch({ directSendRetry: null })}
        />
      )}
    </div>
  );
}

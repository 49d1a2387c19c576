import { Volume2 } from "lucide-react";
import { useState } from "react";
import { plansOfFolder } from "#plans/store/plan-of-folder.ts";
import { getPlansWorkspaceSnapshot, isOpenPlan } from "#plans/store/plan-store.ts";
import { projectInFolder } from "#projects/hub/project-in-folder.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";
import { projectNameOf } from "#workbench/mission/mission-report.ts";
import type { MissionSnapshot } from "#workbench/mission/mission-snapshot.ts";
import { buildMorningStandup, type StandupBriefing } from "#workbench/mission/morning-standup.ts";
import { MarkdownView } from "../../../chat/markdown/MarkdownView.tsx";
import { Button } from "../../../kit/controls/Button.tsx";
import { Card } from "../../../kit/layout/Card.tsx";

/** The project in half a minute, said and written. */
export function Standup({ snapshot }: { snapshot: MissionSnapshot }) {
  const [briefing, setBriefing] = useState<StandupBriefing | null>(null);

  function brief() {
    const { workspacePath, reportTail, progress: { build, qa }, catchUpDigest } = snapshot;
    const next = buildMorningStandup({
      projectName: projectNameOf(workspacePath),
      activeBranch: reportTail.branchName,
      testsPassed: qa.passedCount,
      testsFailed: qa.failedCount,
      qaVerdict: qa.overallVerdict,
      pendingDecisionCardCount: Number(build.pausedAtReviewBeforeLive) + countWaiting(workspacePath),
      highlights: catchUpDigest ? [catchUpDigest.headline] : [],
    });
    setBriefing(next);
    const settings = loadSettings();
    if (settings.voiceEnabled === false || settings.voiceDeliveryMode === "copilot_silent") return;
    void Promise.resolve(botVoiceEngine.speak(next.spokenScript, settings)).catch(() => {});
  }

  return (
    <>
      <Button icon={Volume2} disabled={!snapshot.isRead} onClick={brief} className="w-fit">Morning standup</Button>
      {briefing && (
        <Card tone={briefing.requiresOwnerAttention ? "waiting" : "done"} title={briefing.requiresOwnerAttention ? "Something waits for you" : "Nothing waits for you"} aside={<span className="text-soft tabular-nums">{`${briefing.estimatedSpeechSeconds} s`}</span>}>
          <MarkdownView content={briefing.markdownCard} />
        </Card>
      )}
    </>
  );
}

/** Else the studio would say that nothing waits for him, beside a plan that does. */
function countWaiting(folder: string): number {
  const plans = plansOfFolder(getPlansWorkspaceSnapshot().plans, folder).filter((plan) => plan.requiresApproval && isOpenPlan(plan));
  const choices = projectInFolder(folder)?.decisionQueue.filter(({ status }) => status === "pending") ?? [];
  return plans.length + choices.length;
}

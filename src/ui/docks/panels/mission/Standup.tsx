import { Volume2 } from "lucide-react";
import { useState } from "react";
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
      pendingDecisionCardCount: build.pausedAtReviewBeforeLive ? 1 : 0,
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

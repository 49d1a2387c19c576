/*
 * Draws a card for each open question of a coding program and, below, a line on what a program is
 * at, with a button to stop it. The questions come from the bridge's messages, and the line from
 * turnState together with those messages. A card goes when openQuestions no longer lists its
 * question; nothing is remembered here.
 */
import { openQuestions } from "#agent/ide-bridge/bridge-messages.ts";
import { ownersWords } from "#common/operations/bridge-operations.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { answerProgram } from "#turn/relay/answer-program.ts";
import { stopPlatform } from "#turn/stop/stop-all-activity.ts";
import { turnState } from "#turn/turn-state.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { useBrowserAgent } from "../../kit/hooks/use-browser-agent.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { StatusLine } from "../../kit/layout/StatusLine.tsx";
import { PlatformDecisionCard } from "./PlatformDecisionCard.tsx";

/** What coding programs ask the owner, and whose answer he waits for. */
export function ProgramNotes() {
  const questions = useBrowserAgent(({ bridgeMessages }) => openQuestions(bridgeMessages));
  // Without any progress, the empty object leaves focus undefined, and no line is drawn.
  const { platformId, focus, isStopped = false } = useServiceState(turnState, ({ platformProgress }) => platformProgress) ?? {};
  // The program may have turned to something else, or the owner has taken his words back.
  const isSettled = useBrowserAgent(({ bridgeMessages }) =>
    bridgeMessages.find(({ type, targetPlatform }) => type === ownersWords && targetPlatform === platformId)?.status === "verified");
  // A stopped line stays even when its message is verified, but in a neutral tone and without the
  // button. Where no message of the owner's to this platform is found, nothing counts as settled.
  return (
    <>
      {questions.map((question) => (
        <PlatformDecisionCard
          key={question.id}
          question={question}
          onChoose={(answer) => answerProgram(question, answer)}
          onShowTalk={() => sendWindowEvent("daravor-open-right-dock", { tab: "platform", platformId: question.sender })}
        />
      ))}
      {focus && (isStopped || !isSettled) && (
        <div className="flex items-center gap-2">
          <div className="min-w-0 flex-1"><StatusLine tone={isStopped ? "neutral" : "running"}>{focus}</StatusLine></div>
          {!isStopped && <Button size="small" onClick={() => void stopPlatform()}>Stop it</Button>}
        </div>
      )}
    </>
  );
}

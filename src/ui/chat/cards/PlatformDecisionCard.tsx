import { useState } from "react";
import { bridgeSenderName } from "#agent/ide-bridge/bridge-messages.ts";
import type { BridgeMessage } from "#common/operations/bridge-operations.ts";
import { plainLine } from "#common/text/plain-line.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { Card } from "../../kit/layout/Card.tsx";
import { useOtherProject } from "./use-other-project.ts";

interface PlatformDecisionCardProps {
  question: BridgeMessage;
  onChoose: (answer: string) => Promise<unknown>;
  /** Where the card stands away from the talk, in which the whole question is to be read. */
  onShowTalk?: () => void;
}

/** A coding program asks the owner something, and offers the answers. */
export function PlatformDecisionCard({ question, onChoose, onShowTalk }: PlatformDecisionCardProps) {
  const { id, title, content, choices = [], projectPath } = question;
  const otherProject = useOtherProject(projectPath);
  const [chosen, setChosen] = useState("");

  /** The card goes once the program's answer is on its way: a second click until then would answer twice. */
  async function choose(choice: string) {
    if (chosen) return;
    setChosen(choice);
    await onChoose(choice).finally(() => setChosen(""));
  }

  return (
    <Card
      tone="waiting"
      title={`${bridgeSenderName(question)}${otherProject && ` in ${otherProject}`}: ${title}`}
      buttons={
        <>
          <Button kind="quiet" onClick={() => getShellBridge()?.bridgePostMessage?.({ id, choices: [] })}>Dismiss</Button>
          {onShowTalk && <Button kind="quiet" onClick={onShowTalk}>Show the talk</Button>}
          {choices.map((choice, index) => (
            <Button key={choice} kind={index === 0 ? "primary" : "secondary"} answers={id} isBusy={choice === chosen} onClick={() => void choose(choice)}>{choice}</Button>
          ))}
        </>
      }
    >
      {content && <p className="line-clamp-3 wrap-anywhere">{plainLine(content)}</p>}
    </Card>
  );
}

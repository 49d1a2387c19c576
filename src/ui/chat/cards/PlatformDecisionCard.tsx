import { bridgeSenderName } from "#agent/ide-bridge/bridge-messages.ts";
import type { BridgeMessage } from "#common/operations/bridge-operations.ts";
import { plainLine } from "#common/text/plain-line.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { Card } from "../../kit/layout/Card.tsx";

/** A coding program asks the owner something, and offers the answers. */
export function PlatformDecisionCard({ question, onChoose }: { question: BridgeMessage; onChoose: (answer: string) => void }) {
  const { id, title, content, choices = [] } = question;
  return (
    <Card
      tone="waiting"
      title={`${bridgeSenderName(question)}: ${title}`}
      buttons={
        <>
          <Button kind="quiet" onClick={() => void getShellBridge()?.bridgePostMessage?.({ id, choices: [] })}>Dismiss</Button>
          {choices.map((choice, index) => (
            <Button key={choice} kind={index === 0 ? "primary" : "secondary"} onClick={() => onChoose(choice)}>{choice}</Button>
          ))}
        </>
      }
    >
      {content && <p className="line-clamp-3 wrap-anywhere">{plainLine(content)}</p>}
    </Card>
  );
}

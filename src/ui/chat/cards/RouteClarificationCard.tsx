/*
 * Shows the doubtful message and lets the owner pick the docked program, the assistant or neither.
 * The card keeps no state and sends nothing: the pick goes to the parent as "docked_ide" or
 * "vyra_local".
 */
import { BrandConfig } from "#settings/brand-config.ts";
import type { RouteMode } from "#turn/send-chat-options.ts";
import type { RouteClarificationCard as Question } from "#turn/turn-state.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { Card } from "../../kit/layout/Card.tsx";

interface RouteClarificationCardProps {
  question: Question;
  /**
   * "auto" is ruled out by the type, because an answer has to name one side.
   */
  onChoose: (target: Exclude<RouteMode, "auto">) => void;
  onDismiss: () => void;
}

/** Asks who is meant by a message that could be for either. */
export function RouteClarificationCard({ question, onChoose, onDismiss }: RouteClarificationCardProps) {
  // When noRouterOnline is set, its fixed sentence takes the place of reason.
  const { text, platform, reason, noRouterOnline } = question;
  return (
    <Card
      tone="waiting"
      title={`Is this for ${BrandConfig.assistantName} or for ${platform.name}?`}
      buttons={
        <>
          <Button kind="quiet" onClick={onDismiss}>
            Don't send
          </Button>
          <Button onClick={() => onChoose("docked_ide")}>{platform.shortName}</Button>
          <Button kind="primary" onClick={() => onChoose("vyra_local")}>
            {BrandConfig.assistantName}
          </Button>
        </>
      }
    >
      <p className="line-clamp-3 wrap-anywhere text-strong">“{text}”</p>
      <p>{noRouterOnline ? "No quick model is at hand that could tell." : reason}</p>
    </Card>
  );
}

/*
 * Shows the unconfirmed message, clamped to three lines, with its summary below. Both buttons only
 * call back: the card neither sends anything nor hides itself, so it stays until the parent stops
 * drawing it.
 */
import type { DirectSendRetryCard as UnconfirmedMessage } from "#turn/turn-state.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { Card } from "../../kit/layout/Card.tsx";

interface DirectSendRetryCardProps {
  /**
   * Carries the platform and the summary along with the text itself.
   */
  message: UnconfirmedMessage;
  onRetry: () => void;
  onDismiss: () => void;
}

/** Offers to send a message again that a docked platform has not confirmed. */
export function DirectSendRetryCard({ message: { platform, message, summary }, onRetry, onDismiss }: DirectSendRetryCardProps) {
  return (
    <Card
      tone="waiting"
      title={`${platform.shortName} has not confirmed your message`}
      buttons={
        <>
          <Button kind="quiet" onClick={onDismiss}>
            Dismiss
          </Button>
          <Button kind="primary" onClick={onRetry}>
            Focus & Retry Direct Send
          </Button>
        </>
      }
    >
      <p className="line-clamp-3 wrap-anywhere text-strong">“{message.text}”</p>
      <p>{summary}</p>
    </Card>
  );
}

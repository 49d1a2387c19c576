/*
 * Shows the sensitive action that is pending as a card, and nothing while there is none. Both
 * buttons work on the shared pendingSensitiveAction: "Not now" empties it, which takes the card
 * away with nothing done, while "Confirm" leaves the rest to confirmPendingSensitiveAction.
 */
import { Button } from "../../kit/controls/Button.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { Card } from "../../kit/layout/Card.tsx";
import { confirmPendingSensitiveAction, pendingSensitiveAction } from "./sensitive-actions.ts";

/** Above the composer: the interface command that waits for the owner's confirmation. */
export function CommandNotices() {
  const action = useServiceState(pendingSensitiveAction);
  if (!action) return null;
  return (
    <div role="alertdialog" aria-label={action.title} className="animate-fade">
      <Card
        tone="waiting"
        title={action.title}
        buttons={
          <>
            <Button onClick={() => pendingSensitiveAction.update(null)}>Not now</Button>
            <Button kind="primary" answers={action} onClick={confirmPendingSensitiveAction}>
              Confirm
            </Button>
          </>
        }
      >
        <span role="alert">{action.detail}</span>
      </Card>
    </div>
  );
}

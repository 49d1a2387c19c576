import { X } from "lucide-react";
import type { AgentTab } from "#agent/browser/core/contract.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { IconButton } from "../../../kit/controls/IconButton.tsx";
import { Card } from "../../../kit/layout/Card.tsx";
import { Tooltip } from "../../../kit/overlays/Tooltip.tsx";
import { mismatchActionsOf } from "./mismatch-actions.ts";

interface MismatchCardProps {
  tab: AgentTab;
  problem: string;
  onPutAway: () => void;
}

/**
 * Over the page, which must not change its size under the agent's hand. Put away, it is still to be found in the menu of
 * the account.
 */
export function MismatchCard({ tab, problem, onPutAway }: MismatchCardProps) {
  return (
    <div className="absolute inset-x-3 top-3 mx-auto max-w-96">
      <Card
        tone="failed"
        title="Wrong account"
        aside={<IconButton icon={X} label="Decide later" size="small" onClick={onPutAway} />}
        buttons={mismatchActionsOf(tab).map(({ label, hint, isSuggested, run }) => (
          <Tooltip key={label} text={hint}>
            <Button size="small" kind={isSuggested ? "primary" : "secondary"} className="max-w-full" onClick={run}>
              <span className="truncate">{label}</span>
            </Button>
          </Tooltip>
        ))}
      >
        <output className="block wrap-anywhere">{problem}</output>
      </Card>
    </div>
  );
}

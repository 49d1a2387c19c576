import { chosenExecutionMode } from "#conversation/limits/execution-mode.ts";
import { taskAtWork } from "#conversation/limits/task-facts.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { StatusLine } from "../../kit/layout/StatusLine.tsx";
import { composerNotice } from "./sending/composer-notice.ts";
import { planNotice } from "./suggestions/slash-commands.ts";

/** The words by which the agent knows the button as well. */
const proceed = "⚡ Proceed & Execute";

interface PlanModeNoteProps {
  sessionId: string;
  onSend: (text: string) => void;
}

/** Plan mode holds for all chats until it is ended, also when it was forgotten, or for the task at work alone. */
export function PlanModeNote({ sessionId, onSend }: PlanModeNoteProps) {
  const isChosen = useServiceState(chosenExecutionMode) === "plan";
  const isPlanning = useServiceState(taskAtWork, ({ task }) => task?.sessionId === sessionId && task.executionMode === "plan") || isChosen;
  const isJustSaid = useServiceState(composerNotice) === planNotice;
  if (!isPlanning || isJustSaid) return null;
  return (
    <div className="flex items-center gap-2 rounded-control border border-line bg-raised py-1 pr-1.5 pl-3">
      <div className="min-w-0 flex-1">
        <StatusLine tone="waiting">Plan mode, read-only</StatusLine>
      </div>
      <Button size="small" onClick={() => onSend(proceed)}>
        {proceed}
      </Button>
    </div>
  );
}

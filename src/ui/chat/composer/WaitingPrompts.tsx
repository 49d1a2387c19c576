import { Clock, Undo2 } from "lucide-react";
import { isOwnersPrompt } from "#turn/send-chat-options.ts";
import { takeBackPrompt } from "#turn/turn-slot.ts";
import { turnState, type WaitingPrompt } from "#turn/turn-state.ts";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";

/** What the owner sent while a turn runs, until its own turn comes. */
export function WaitingPrompts() {
  const prompts = useServiceState(turnState, ({ waitingPrompts }) => waitingPrompts.filter(isOwners));
  if (prompts.length === 0) return null;

  return (
    <ul aria-label="Waiting messages" className="flex flex-col rounded-control border border-line bg-raised py-1">
      {prompts.map((prompt) => (
        <li key={prompt.id} className="flex items-center gap-2 py-0.5 pr-1 pl-3 text-soft">
          <Clock aria-hidden className="size-3.5" />
          <span className="min-w-0 flex-1 truncate">{prompt.options.compactDisplayLabel ?? prompt.text}</span>
          <IconButton icon={Undo2} label="Back to the text field" size="small" onClick={() => takeBackPrompt(prompt.id)} />
        </li>
      ))}
    </ul>
  );
}

function isOwners({ options }: WaitingPrompt): boolean {
  return isOwnersPrompt(options);
}

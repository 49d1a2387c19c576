/*
 * Lists the prompts that wait in the turn state for this chat, and lets the owner bring one
 * forward or take it back. Which buttons and words a row gets depends on who wrote the prompt and
 * on whether another chat is what it waits for. Both actions go to the turn's own functions; the
 * list then follows the turn state.
 */
import { Clock, FastForward, Undo2 } from "lucide-react";
import { isOtherWindowReplying } from "#conversation/session/chats-at-work.ts";
import { isOwnersPrompt } from "#turn/send-chat-options.ts";
import { haltTurn } from "#turn/stop/halt-turn.ts";
import { stopElsewhere } from "#turn/stop/stop-elsewhere.ts";
import { takeBackPrompt } from "#turn/turn-slot.ts";
import { turnState } from "#turn/turn-state.ts";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { focusComposer } from "./focus-composer.ts";
import { useBusyElsewhere } from "./use-busy-elsewhere.ts";

/** What the owner sent to this chat while a turn runs, also by a button of an app, until its own turn comes. */
export function WaitingPrompts({ sessionId }: { sessionId: string }) {
  // Prompts of neither the owner nor a panel are left out, though they may wait for this chat too.
  // Those from a panel are shown, but with other words on the button that takes them back.
  const prompts = useServiceState(turnState, ({ waitingPrompts }) =>
    waitingPrompts.filter((prompt) => prompt.sessionId === sessionId && (isOwnersPrompt(prompt.options) || prompt.options.isFromPanel)));
  const otherChat = useBusyElsewhere();
  // Without prompts the line about the other chat stays away as well.
  if (prompts.length === 0) return null;

  // The prompt's id goes along with the stop as `next`, which tells the halt which of the waiting
  // prompts is meant. A reply in another window is stopped on top of that, not in place of the
  // halt here.
  function doNow(next: string) {
    if (isOtherWindowReplying(sessionId)) stopElsewhere(sessionId);
    haltTurn("ui_stop_button", { next });
  }

  return (
    <div className="flex flex-col rounded-control border border-line bg-raised py-1 text-soft">
      {otherChat && <p className="truncate px-3 py-0.5">{`Waits until “${otherChat}” is done.`}</p>}
      <ul aria-label="Waiting messages">
        {prompts.map((prompt) => (
          <li key={prompt.id} className="flex items-center gap-2 py-0.5 pr-1 pl-3">
            <Clock aria-hidden className="size-3.5" />
            <span className="min-w-0 flex-1 truncate">{prompt.options.compactDisplayLabel ?? prompt.text}</span>
            {/* Another chat's work isn't what he wants to correct. */}
            {!otherChat && (
              <IconButton icon={FastForward} label="Do this now instead" size="small" onClick={() => doNow(prompt.id)} />
            )}
            <IconButton
              icon={Undo2}
              label={isOwnersPrompt(prompt.options) ? "Back to the text field" : "Take it back"}
              size="small"
              onClick={() => {
                focusComposer();
                takeBackPrompt(prompt.id);
              }}
            />
          </li>
        ))}
      </ul>
    </div>
  );
}

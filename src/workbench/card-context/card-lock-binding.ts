import { getCardScopeLock, setCardScopeLock } from "#conversation/limits/card-scope-lock.ts";
import { getTaskAtWork } from "#conversation/limits/task-facts.ts";
import { getCardContext, subscribeCardContext } from "./card-context-store.ts";
import { getCardScopedFiles, type CardContextSnapshot } from "./visual-card.ts";

/** Holds the agent's file edits to the active card's files while the owner has locked it. */
export function startCardLockBinding(): () => void {
  takeLock(getCardContext());
  return subscribeCardContext(takeLock);
}

function takeLock({ activeCard }: CardContextSnapshot): void {
  setCardScopeLock(
    activeCard && {
      enabled: activeCard.scopeLockEnabled,
      cardId: activeCard.cardId,
      cardTitle: activeCard.title,
      route: activeCard.route,
      allowedFiles: getCardScopedFiles(activeCard),
    },
  );
  const task = getTaskAtWork();
  // A lock that he puts on what the agent works on holds at once; any other card is for his next prompt.
  if (task?.card && task.card.cardId === activeCard?.cardId) task.cardLock ??= getCardScopeLock();
}

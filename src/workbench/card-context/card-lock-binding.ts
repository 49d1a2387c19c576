import { cardScopeLockOf, type CardScopeLock } from "#conversation/limits/card-scope-lock.ts";
import { getTaskAtWork } from "#conversation/limits/task-facts.ts";
import { followCards, getCardContext } from "./card-context-store.ts";
import { getCardScopedFiles, type VisualIdeCard } from "./visual-card.ts";

/** Holds the agent's file edits to the active card's files while the owner has locked it. */
export function startCardLockBinding(): () => void {
  takeLock();
  return followCards(takeLock);
}

/** Null while the owner hasn't locked it. */
export function lockOfCard(card: VisualIdeCard | null): CardScopeLock | null {
  return cardScopeLockOf(
    card && {
      enabled: card.scopeLockEnabled,
      cardId: card.cardId,
      cardTitle: card.title,
      route: card.route,
      allowedFiles: getCardScopedFiles(card),
    },
  );
}

function takeLock(): void {
  const task = getTaskAtWork();
  if (!task?.card) return;
  // A lock that he puts on what the agent works on holds at once; any other card is for his next prompt.
  const { activeCard } = getCardContext(task.project);
  if (task.card.cardId === activeCard?.cardId) task.cardLock ??= lockOfCard(activeCard);
}

import { observable, type Listener, type Observable } from "#platform/state/observable.ts";
import { StoredText } from "#platform/storage/stored-text.ts";
import { onBroadcast, sendBroadcast, windowId } from "#platform/windows/broadcast.ts";
import { cardContextSchema, completeCard, type CardContextSnapshot, type VisualIdeCard } from "./visual-card.ts";

const noCard: CardContextSnapshot = { activeCard: null, lastGreenCheckpointTag: null };

const stored = new StoredText("daravor_visual_card_context_v1", cardContextSchema);
const context = observable(noCard);
let isStarted = false;

/** Takes over what is stored and listens to the other windows. Every use of the store does this first. */
export function initCardContextStore(): void {
  if (isStarted) return;
  isStarted = true;
  stored.reread();
  context.update(stored.value ?? noCard);
  onBroadcast("daravor_visual_card_context", (message) => {
    if (message.windowId === windowId) return;
    const ownTime = context.getState().activeCard?.updatedAt ?? 0;
    if (message.type === "clear_active_card_context") {
      if (message.clearedAt >= ownTime) context.update(noCard);
      return;
    }
    const { data: theirs } = cardContextSchema.safeParse(message.snapshot);
    if (theirs && (theirs.activeCard?.updatedAt ?? 0) >= ownTime) context.update(theirs);
  });
}

export function getCardContext(): CardContextSnapshot {
  initCardContextStore();
  return context.getState();
}

export function subscribeCardContext(listener: Listener<CardContextSnapshot>): () => void {
  initCardContextStore();
  return context.subscribe(listener);
}

/** The same for screens. */
export const cardContext: Observable<CardContextSnapshot> = { getState: getCardContext, subscribe: subscribeCardContext };

/** Makes this the card that all windows work on; what isn't given takes its usual value. */
export function setActiveVisualCard(given: Partial<VisualIdeCard>): VisualIdeCard {
  const before = getCardContext();
  const activeCard = completeCard(given, before);
  share({ activeCard, lastGreenCheckpointTag: activeCard.lastGreenCheckpointTag || before.lastGreenCheckpointTag });
  return activeCard;
}

/** Does nothing while there is no active card. */
export function patchActiveVisualCard(patch: Partial<VisualIdeCard>): void {
  const { activeCard } = getCardContext();
  if (!activeCard) return;
  // Without its own tag, which may be older than the workspace's, the card takes that one.
  setActiveVisualCard({ ...activeCard, lastGreenCheckpointTag: null, ...patch, updatedAt: Date.now() });
}

export function setLastGreenCheckpointTag(lastGreenCheckpointTag: string | null): void {
  const before = getCardContext();
  if (before.lastGreenCheckpointTag !== lastGreenCheckpointTag) share({ ...before, lastGreenCheckpointTag });
}

/** For when the owner moves to another project, whose files the card doesn't know. */
export function clearActiveVisualCard(): void {
  initCardContextStore();
  store(noCard);
  sendBroadcast("daravor_visual_card_context", { type: "clear_active_card_context", clearedAt: Date.now(), windowId });
  context.update(noCard);
}

function share(snapshot: CardContextSnapshot): void {
  store(snapshot);
  sendBroadcast("daravor_visual_card_context", { type: "sync_active_card_context", snapshot, windowId });
  context.update(snapshot);
}

function store(snapshot: CardContextSnapshot): void {
  // Another window may have written since: what it wrote is neither unknown nor already this.
  stored.reread();
  stored.write(snapshot);
}

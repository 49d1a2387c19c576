import { observable, type Listener, type Observable } from "#platform/state/observable.ts";
import { StoredText } from "#platform/storage/stored-text.ts";
import { onBroadcast, sendBroadcast, windowId } from "#platform/windows/broadcast.ts";
import { projectOnScreen, shownProject } from "#projects/chats/project-on-screen.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";
import { cardContextSchema, completeCard, isAboutCard, storedContextSchema, type CardContextSnapshot, type VisualIdeCard } from "./visual-card.ts";

const noCard: CardContextSnapshot = { activeCard: null, lastGreenCheckpointTag: null };

const stored = new StoredText("daravor_visual_card_context_v1", storedContextSchema);
/** By project: the owner's locks don't end because he looks at another one. */
const contexts = observable<Readonly<Record<string, CardContextSnapshot>>>({});
let isStarted = false;

/** Takes over what is stored and listens to the other windows. Every use of the store does this first. */
export function initCardContextStore(): void {
  if (isStarted) return;
  isStarted = true;
  stored.reread();
  if (stored.value) {
    const { elsewhere = [], ...last } = stored.value;
    [...elsewhere, last].forEach(keep);
  }
  onBroadcast("daravor_visual_card_context", (message) => {
    if (message.windowId === windowId) return;
    const { data: theirs } = cardContextSchema.safeParse(message.snapshot);
    if (theirs && timeOf(theirs) >= timeOf(contexts.getState()[projectOf(theirs)])) keep(theirs);
  });
}

/** What the owner works on in a project; unless another is meant, in the one that he has on screen. */
export function getCardContext(project: Pick<ProjectRecord, "id"> | null = projectOnScreen()): CardContextSnapshot {
  initCardContextStore();
  return contexts.getState()[project?.id ?? ""] ?? noCard;
}

/** Calls the listener also for what changes in a project that isn't on screen. */
export function followCards(listener: () => void): () => void {
  initCardContextStore();
  const ends = [contexts.subscribe(listener), shownProject.subscribe(listener)];
  return () => ends.forEach((end) => end());
}

export function subscribeCardContext(listener: Listener<CardContextSnapshot>): () => void {
  let told = getCardContext();
  return followCards(() => {
    const now = getCardContext();
    if (now === told) return;
    told = now;
    listener(now);
  });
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

function share(change: CardContextSnapshot): void {
  const snapshot = { ...change, projectId: projectOf() };
  const elsewhere = Object.values(contexts.getState()).filter((other) => projectOf(other) !== snapshot.projectId && isAboutCard(other.activeCard));
  // Another window may have written since: what it wrote is neither unknown nor already this.
  stored.reread();
  stored.write({ ...snapshot, elsewhere });
  sendBroadcast("daravor_visual_card_context", { type: "sync_active_card_context", snapshot, windowId });
  keep(snapshot);
}

function keep(snapshot: CardContextSnapshot): void {
  const projectId = projectOf(snapshot);
  contexts.update((all) => ({ ...all, [projectId]: { ...snapshot, projectId } }));
}

/** "" while there is none. */
function projectOf({ projectId }: Partial<CardContextSnapshot> = {}): string {
  return projectId ?? projectOnScreen()?.id ?? "";
}

function timeOf(snapshot: CardContextSnapshot | undefined): number {
  return snapshot?.activeCard?.updatedAt ?? 0;
}

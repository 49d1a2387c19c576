import { z } from "zod";
import { createId } from "#common/ids.ts";
import { parseWebAddress } from "#common/net/address.ts";
import { ideaCardSchema, type IdeaCard, type IdeaScope } from "#common/operations/idea-operations.ts";
import { entriesByName, entriesOf } from "#common/stored/entries.ts";
import { isSameVersion, mergeCopies, noteChanges } from "#common/stored/merge-copies.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { observable, type Listener } from "#platform/state/observable.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import { onBroadcast, sendBroadcast, windowId } from "#platform/windows/broadcast.ts";

interface IdeaBucketState {
  /** What the panel shows. */
  scope: IdeaScope;
  projectCards: readonly IdeaCard[];
  globalCards: readonly IdeaCard[];
  /** The host has been asked. */
  loaded: boolean;
}

type NewIdea = Partial<IdeaCard>;

/** Whose ideas. The folder plays no part for those that belong to none. */
interface Bucket {
  cwd: string;
  scope: IdeaScope;
}

/** `isUnsent`: the host doesn't have it yet, or not as it is now. */
const mirroredSchema = ideaCardSchema.extend({ isUnsent: z.boolean().optional() });
type MirroredIdea = z.infer<typeof mirroredSchema>;

/** What a page without the host can show. Pictures stay with the host, where it has them. */
const projectMirror = storedRecord<Readonly<Record<string, readonly MirroredIdea[]>>>({
  key: "daravor_ideas_project_v1", schema: entriesByName(entriesOf(mirroredSchema)), initial: {},
});
const globalMirror = storedRecord<readonly MirroredIdea[]>({ key: "daravor_ideas_global_v1", schema: entriesOf(mirroredSchema), initial: [] });

/** The owner's ideas for his apps. What he did last stands, whatever the host or another window tells of it later. */
export class IdeaBucketStore {
  readonly #state = observable<IdeaBucketState>({ scope: "project", projectCards: [], globalCards: [], loaded: false });
  /** By id, those that the host has. */
  readonly #hostsPictures = new Map<string, string>();
  /** Deleted here: an answer that was on its way brings none of them back. */
  readonly #deletedIds = new Set<string>();
  /** Whose cards the project's are; null before the first. */
  #cwd: string | null = null;
  #isFollowing = false;

  getState = (): IdeaBucketState => this.#state.getState();
  subscribe = (listener: Listener<IdeaBucketState>): (() => void) => this.#state.subscribe(listener);

  getActiveCards(): readonly IdeaCard[] {
    return this.#shown(this.getState().scope);
  }

  /** Also those that belong to no project, but none that is built already. */
  getPinnedIdeasForSection(slug: string): IdeaCard[] {
    const wanted = slug.trim().toLowerCase();
    const { projectCards, globalCards } = this.getState();
    if (!wanted) return [];
    return [...projectCards, ...globalCards].filter(({ pinnedSectionSlug, status }) => status !== "shipped" && pinnedSectionSlug?.trim().toLowerCase() === wanted);
  }

  setScope(scope: IdeaScope): void {
    this.#state.update((state) => ({ ...state, scope }));
  }

  /** First hands over what the host hasn't got yet; what it still doesn't take stays in front. */
  async refresh(cwd: string): Promise<void> {
    this.#turnTo(cwd);
    this.#followOthers();
    await Promise.all((["project", "global"] as const).map(async (scope) => {
      const bucket = { cwd, scope };
      for (const { id, isUnsent } of mirrored(bucket).toReversed()) if (isUnsent) await this.#send(bucket, id);
      const answer = await getShellBridge()?.ideaBucketList?.(bucket).catch(() => null);
      if (!answer?.ok) return;
      const cards = answer.cards.filter(({ id }) => !this.#deletedIds.has(id));
      for (const { id, imageDataUrl } of cards) if (imageDataUrl) this.#hostsPictures.set(id, imageDataUrl);
      this.#change(bucket, (known) => [
        ...known.filter(({ id, isUnsent }) => isUnsent && !cards.some((card) => card.id === id)),
        ...cards.map((card) => merged(known.find(({ id }) => id === card.id), card)),
      ]);
    }));
    this.#state.update((state) => ({ ...state, loaded: true }));
  }

  async saveCard({ cwd, scope = this.getState().scope, card }: { cwd: string; scope?: IdeaScope; card: NewIdea }): Promise<IdeaCard> {
    // What was begun in one project may end while the owner looks at another.
    if (this.#cwd === null) this.#turnTo(cwd);
    const bucket = { cwd, scope };
    const known = this.#cards(bucket).find(({ id }) => id === card.id);
    const given = completeIdea(card, scope);
    const record = known ? noteChanges<IdeaCard>(known, given) : given;
    this.#deletedIds.delete(record.id);
    // At once: the owner's next line on its picture goes on from this one.
    this.#change(bucket, (cards) => [{ ...record, isUnsent: true }, ...cards.filter(({ id }) => id !== record.id)]);
    await this.#send(bucket, record.id);
    return this.#cards(bucket).find(({ id }) => id === record.id) ?? record;
  }

  /** All else that the owner has done to it meanwhile stays, also that he has deleted it. */
  async setStatus({ id, scope, status }: Pick<IdeaCard, "id" | "scope" | "status">, cwd: string): Promise<void> {
    const card = this.#cards({ cwd, scope }).find((known) => known.id === id);
    if (card) await this.saveCard({ cwd, scope, card: { ...card, status } });
  }

  /** False where the host has the card and doesn't answer: it stays. */
  async deleteCard({ id, scope = this.getState().scope, cwd }: { id: string; scope?: IdeaScope; cwd: string }): Promise<boolean> {
    const bucket = { cwd, scope };
    const remove = getShellBridge()?.ideaBucketDelete;
    this.#deletedIds.add(id);
    const answer = await remove?.({ ...bucket, id }).catch(() => null);
    if (remove && !answer?.ok && !mirrored(bucket).some((card) => card.id === id && card.isUnsent)) {
      this.#deletedIds.delete(id);
      return false;
    }
    this.#remove(bucket, id);
    sendBroadcast("daravor_ideas", { from: windowId, ...bucket, id });
    return true;
  }

  async #send(bucket: Bucket, id: string): Promise<void> {
    const known = this.#cards(bucket).find((idea) => idea.id === id);
    if (!known) return;
    const { isUnsent: _unsent, ...card } = known;
    const isPictureKnown = this.#hostsPictures.get(id) === card.imageDataUrl;
    const sent = isPictureKnown ? { ...card, imageDataUrl: undefined } : card;
    const answer = await getShellBridge()?.ideaBucketSave?.({ ...bucket, card: sent }).catch(() => null);
    if (answer?.ok && card.imageDataUrl) this.#hostsPictures.set(id, card.imageDataUrl);
    const saved = answer?.ok ? answer.card : card;
    if (!saved) this.#remove(bucket, id);
    else if (answer?.ok) this.#take(bucket, saved, (now) => !isSameVersion(now, card) && now.isUnsent === true);
    sendBroadcast("daravor_ideas", { from: windowId, ...bucket, id, ...(saved && { card: isPictureKnown ? { ...saved, imageDataUrl: undefined } : saved }) });
  }

  /** Into the card as it is now. One that has gone meanwhile stays so. */
  #take(bucket: Bucket, card: IdeaCard, isUnsent: (now: MirroredIdea) => boolean): void {
    this.#change(bucket, (cards) => cards.map((known) => (known.id === card.id ? { ...merged(known, card), isUnsent: isUnsent(known) } : known)));
  }

  #remove(bucket: Bucket, id: string): void {
    this.#change(bucket, (cards) => cards.filter((card) => card.id !== id));
  }

  #shown(scope: IdeaScope): readonly IdeaCard[] {
    const { projectCards, globalCards } = this.getState();
    return scope === "global" ? globalCards : projectCards;
  }

  /** With their pictures, as far as they are here. */
  #cards(bucket: Bucket): readonly MirroredIdea[] {
    const pictures = new Map(this.#shown(bucket.scope).map(({ id, imageDataUrl }) => [id, imageDataUrl]));
    return mirrored(bucket).map((card) => ({ ...card, imageDataUrl: card.imageDataUrl ?? pictures.get(card.id) ?? this.#hostsPictures.get(card.id) }));
  }

  #turnTo(cwd: string): void {
    if (cwd === this.#cwd) return;
    this.#cwd = cwd;
    const [projectCards, globalCards] = [this.#cards({ cwd, scope: "project" }), this.#cards({ cwd, scope: "global" })];
    this.#state.update((state) => ({ ...state, projectCards, globalCards, loaded: false }));
  }

  /** The next change of a card goes on from what other windows have made of it. */
  #followOthers(): void {
    if (this.#isFollowing) return;
    this.#isFollowing = true;
    onBroadcast("daravor_ideas", ({ from, cwd, scope, id, card }) => {
      if (from === windowId) return;
      const bucket = { cwd, scope };
      if (!card) return this.#remove(bucket, id);
      if (mirrored(bucket).some((known) => known.id === id)) this.#take(bucket, card, (now) => now.isUnsent === true);
      else this.#change(bucket, (cards) => [card, ...cards]);
    }, () => void (this.#cwd !== null && this.refresh(this.#cwd)));
  }

  #change(bucket: Bucket, change: (cards: readonly MirroredIdea[]) => readonly MirroredIdea[]): void {
    const { cwd, scope } = bucket;
    const cards = change(this.#cards(bucket));
    const mirror = cards.map((card) => (card.isUnsent ? card : { ...card, imageDataUrl: undefined }));
    if (scope === "global") globalMirror.update(() => mirror);
    else projectMirror.update((all) => ({ ...all, [cwd]: mirror }));
    if (scope === "global") this.#state.update((state) => ({ ...state, globalCards: cards }));
    // The owner may have turned to another project meanwhile.
    else if (cwd === this.#cwd) this.#state.update((state) => ({ ...state, projectCards: cards }));
  }
}

export const ideaBucketStore = new IdeaBucketStore();

function mirrored({ cwd, scope }: Bucket): readonly MirroredIdea[] {
  return scope === "global" ? globalMirror.getState() : projectMirror.getState()[cwd] ?? [];
}

/** The picture doesn't come along each time. */
function merged(known: MirroredIdea | undefined, card: IdeaCard): MirroredIdea {
  const idea = known ? mergeCopies<MirroredIdea>(known, card) : card;
  return { ...idea, imageDataUrl: idea.imageDataUrl ?? card.imageDataUrl ?? known?.imageDataUrl };
}

function completeIdea(given: NewIdea, scope: IdeaScope): IdeaCard {
  const address = completeAddress(given.sourceUrl?.trim() ?? "");
  const now = Date.now();
  return {
    id: given.id || createId("idea"),
    scope,
    tray: given.tray || "inbox",
    status: given.status ?? (given.pinnedSectionSlug ? "pinned" : "unassigned"),
    title: given.title?.trim() || "Untitled Idea",
    note: given.note?.trim() ?? "",
    ...(address && { sourceUrl: address }),
    ...(given.imageDataUrl && { imageDataUrl: given.imageDataUrl }),
    pinnedSectionSlug: given.pinnedSectionSlug ?? null,
    pinnedSectionTitle: given.pinnedSectionTitle ?? null,
    starred: Boolean(given.starred),
    tags: given.tags ?? [],
    swatches: given.swatches?.length ? given.swatches : ["#050506", "#FDE68A"],
    goldMarkup: given.goldMarkup ?? [],
    createdAt: given.createdAt ?? now,
    updatedAt: now,
  };
}

/** As the owner writes it, for he wouldn't know "xn--mller-kva.de" again; "" for what is no address. */
function completeAddress(text: string): string {
  const address = text && parseWebAddress(text);
  return !address ? "" : /^https?:/i.test(text) ? text : `${address.protocol}//${text}`;
}

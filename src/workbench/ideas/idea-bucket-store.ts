import { z } from "zod";
import { createId } from "#common/ids.ts";
import { parseWebAddress } from "#common/net/address.ts";
import { ideaCardSchema, type IdeaCard, type IdeaScope } from "#common/operations/idea-operations.ts";
import { entriesByName, entriesOf } from "#common/stored/entries.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { observable, type Listener } from "#platform/state/observable.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";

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

/** `isUnsent`: the host doesn't have it yet. */
const mirroredSchema = ideaCardSchema.extend({ isUnsent: z.boolean().optional() });
type MirroredIdea = z.infer<typeof mirroredSchema>;

/** What a page without the host can show. Pictures stay with the host, where it has them. */
const projectMirror = storedRecord<Readonly<Record<string, readonly MirroredIdea[]>>>({
  key: "daravor_ideas_project_v1", schema: entriesByName(entriesOf(mirroredSchema)), initial: {},
});
const globalMirror = storedRecord<readonly MirroredIdea[]>({ key: "daravor_ideas_global_v1", schema: entriesOf(mirroredSchema), initial: [] });
/** What this window writes there itself is no news. */
let isKeeping = false;

/** The owner's ideas for his apps. */
export class IdeaBucketStore {
  readonly #state = observable<IdeaBucketState>({ scope: "project", projectCards: [], globalCards: [], loaded: false });
  /** Whose cards the project's are; null before the first. */
  #cwd: string | null = null;
  #isFollowing = false;

  getState = (): IdeaBucketState => this.#state.getState();
  subscribe = (listener: Listener<IdeaBucketState>): (() => void) => this.#state.subscribe(listener);

  getActiveCards(): readonly IdeaCard[] {
    return this.#cards(this.getState().scope);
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
      const bridge = getShellBridge();
      for (const { isUnsent, ...card } of mirrored(bucket).toReversed()) {
        if (isUnsent && (await bridge?.ideaBucketSave?.({ ...bucket, card }).catch(() => null))?.ok) this.#markSent(bucket, card.id);
      }
      const answer = await bridge?.ideaBucketList?.(bucket).catch(() => null);
      if (answer?.ok) this.#take(bucket, answer.cards);
    }));
    this.#state.update((state) => ({ ...state, loaded: true }));
  }

  async saveCard({ cwd, scope = this.getState().scope, card }: { cwd: string; scope?: IdeaScope; card: NewIdea }): Promise<IdeaCard> {
    // What was begun in one project may end while the owner looks at another.
    if (this.#cwd === null) this.#turnTo(cwd);
    const bucket = { cwd, scope };
    const record = completeIdea(card, scope);
    // At once: the owner's next line on its picture goes on from this one.
    this.#show(bucket, [record, ...this.#cards(scope).filter(({ id }) => id !== record.id)]);
    const answer = await getShellBridge()?.ideaBucketSave?.({ ...bucket, card: record }).catch(() => null);
    if (answer?.ok) {
      this.#take(bucket, answer.cards);
      return answer.card;
    }
    this.#keep(bucket, [{ ...record, isUnsent: true }, ...mirrored(bucket).filter(({ id }) => id !== record.id)]);
    return record;
  }

  /** All else that the owner has done to it meanwhile stays, also that he has deleted it. */
  async setStatus({ id, scope, status }: Pick<IdeaCard, "id" | "scope" | "status">, cwd: string): Promise<void> {
    const [card] = this.#withPictures(scope, mirrored({ cwd, scope }).filter((known) => known.id === id));
    if (card) await this.saveCard({ cwd, scope, card: { ...card, status } });
  }

  /** False where the host has the card and doesn't answer: it stays. */
  async deleteCard({ id, scope = this.getState().scope, cwd }: { id: string; scope?: IdeaScope; cwd: string }): Promise<boolean> {
    const bucket = { cwd, scope };
    const remove = getShellBridge()?.ideaBucketDelete;
    const answer = await remove?.({ ...bucket, id }).catch(() => null);
    const isUnsent = mirrored(bucket).some((card) => card.id === id && card.isUnsent);
    if (remove && !answer?.ok && !isUnsent) return false;
    const others = mirrored(bucket).filter((card) => card.id !== id);
    if (answer?.ok) this.#take(bucket, answer.cards, others);
    else this.#keep(bucket, others);
    return true;
  }

  #cards(scope: IdeaScope): readonly IdeaCard[] {
    const { projectCards, globalCards } = this.getState();
    return scope === "global" ? globalCards : projectCards;
  }

  #turnTo(cwd: string): void {
    if (cwd === this.#cwd) return;
    this.#cwd = cwd;
    const [projectCards, globalCards] = [mirrored({ cwd, scope: "project" }), mirrored({ cwd, scope: "global" })];
    this.#state.update((state) => ({ ...state, projectCards, globalCards, loaded: false }));
  }

  /** What another window changes shows here, too: the next change of that card goes on from it. */
  #followOthers(): void {
    if (this.#isFollowing) return;
    this.#isFollowing = true;
    const follow = () => {
      const cwd = this.#cwd;
      if (isKeeping || cwd === null) return;
      for (const scope of ["project", "global"] as const) this.#show({ cwd, scope }, this.#withPictures(scope, mirrored({ cwd, scope })));
      void this.refresh(cwd);
    };
    projectMirror.subscribe(follow);
    globalMirror.subscribe(follow);
  }

  #markSent(bucket: Bucket, id: string): void {
    this.#keep(bucket, mirrored(bucket).map((card) => (card.id === id ? { ...card, isUnsent: false } : card)));
  }

  /** What the host has, behind what it hasn't taken. */
  #take(bucket: Bucket, cards: readonly IdeaCard[], known = mirrored(bucket)): void {
    this.#keep(bucket, [...known.filter(({ id, isUnsent }) => isUnsent && !cards.some((card) => card.id === id)), ...cards]);
  }

  #keep({ cwd, scope }: Bucket, kept: readonly MirroredIdea[]): void {
    const mirror = kept.map((card) => (card.isUnsent ? card : { ...card, imageDataUrl: undefined }));
    const cards = this.#withPictures(scope, kept);
    isKeeping = true;
    if (scope === "global") globalMirror.update(() => mirror);
    else projectMirror.update((all) => ({ ...all, [cwd]: mirror }));
    isKeeping = false;
    this.#show({ cwd, scope }, cards);
  }

  /** Those that show already go on showing while the host is gone. */
  #withPictures(scope: IdeaScope, kept: readonly MirroredIdea[]): IdeaCard[] {
    const pictures = new Map(this.#cards(scope).map(({ id, imageDataUrl }) => [id, imageDataUrl]));
    return kept.map((card) => ({ ...card, imageDataUrl: card.imageDataUrl ?? pictures.get(card.id) }));
  }

  #show({ cwd, scope }: Bucket, cards: readonly IdeaCard[]): void {
    if (scope === "global") this.#state.update((state) => ({ ...state, globalCards: cards }));
    // The owner may have turned to another project meanwhile.
    else if (cwd === this.#cwd) this.#state.update((state) => ({ ...state, projectCards: cards }));
  }
}

export const ideaBucketStore = new IdeaBucketStore();

function mirrored({ cwd, scope }: Bucket): readonly MirroredIdea[] {
  return scope === "global" ? globalMirror.getState() : projectMirror.getState()[cwd] ?? [];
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

import { mergeBots, mergeGameProfiles } from "#common/bots/bot-copies.ts";
import { withUnread } from "#common/stored/entries.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { outlastHost } from "#platform/shell/when-host-is-there.ts";
import { observable, type Observable } from "#platform/state/observable.ts";
import { windowStore } from "#platform/storage/window-store.ts";
import { onBroadcast } from "#platform/windows/broadcast.ts";
import { botOfWindow, isPanelWindow, isPopout } from "#platform/windows/main-window.ts";
import type { ActiveTaskArtifact } from "./active-task-record.ts";
import type { Checklist } from "./checklist.ts";
import { newTasksOfChats } from "./tasks-of-chats.ts";
import type { BotManagerState } from "./bot-manager-types.ts";
import type { BotRecord } from "./bot-records.ts";
import type { PlatformStudioBridge } from "./platform-studio.ts";
import { newStoredBots, noteBotChanges, persistedForm, readBotStore, withoutDeleted, withoutExpressions, type PersistedBotStore } from "./bot-store.ts";
import { initialGameState } from "../game/game-state.ts";
import { defaultStudioBotId, officialBots } from "../catalogue/official-bot-catalogue.ts";

const ownBotKey = "daravor_active_bot_v1";

type Change = (state: BotManagerState) => Partial<BotManagerState>;

/** The manager's state and its storage, which all groups of operations share. */
export class BotManagerCore implements Observable<BotManagerState> {
  readonly #stored = newStoredBots();
  readonly #tasks = newTasksOfChats();
  #state: BotManagerState = {
    ...initialGameState(),
    bots: officialBots(),
    activeBotId: defaultStudioBotId,
    deletedBotIds: [],
    deletedBotsAt: {},
    pendingBountySubmissions: [],
    activeTaskArtifact: null,
  };
  readonly #told = observable(this.#state);
  /** As it was read. What this version can't read of it goes back there. */
  #shellsCopy: PersistedBotStore | null = null;
  /** Before it is known, a new one would take the place of bots that only the shell has. "behind": one waits for that. */
  #shellStands: "unknown" | "behind" | "known" = "unknown";
  #waitingWrite: ReturnType<typeof setTimeout> | undefined;

  /** The studio opens with the bot that was chosen there last, not with a pop-out's. */
  #isPopout = false;
  /** Whether one was chosen here that isn't stored yet: another window may have chosen one since this one did. */
  #isChoiceNew = false;

  /** In the window of one bot, that bot is the active one, whatever is done there or in the others. */
  isBotWindow = false;

  platformStudio: PlatformStudioBridge | null = null;

  readonly getState = (): BotManagerState => this.#state;
  readonly subscribe = this.#told.subscribe;

  #isLoaded = false;

  /** Brings back what is stored, and follows what other windows store, unless it does so already. Gives back what ends that. */
  load(): () => void {
    if (this.#isLoaded) return () => {};
    this.#isLoaded = true;
    const stored = this.#stored.getState();
    this.#isPopout = isPopout();
    if (stored) {
      this.#takeOver(stored);
      // After a reload this window goes on with its own bot, whichever another one has chosen since.
      const own = this.#isPopout ? undefined : this.find(windowStore.read(ownBotKey));
      this.change(() => ({ activeBotId: own?.id ?? stored.activeBotId }));
    }
    this.#isChoiceNew = false;
    const windowBot = this.find(botOfWindow());
    if (windowBot) this.change(() => ({ activeBotId: windowBot.id }));
    this.isBotWindow = windowBot !== undefined;
    this.change(() => ({ activeTaskArtifact: this.#taskOnScreen() }));
    this.emit();
    void this.#takeShellsCopy();
    const ends = [
      this.#stored.subscribe((store) => {
        if (!store) return;
        this.#takeOver(store);
        // The other window may not have heard of this one's newest bots when it wrote.
        if (mergeBots(store.bots, this.#state.bots) !== store.bots) void this.persist();
      }),
      this.#tasks.subscribe(() => this.#showTask()),
      chatStore.subscribe(() => this.#showTask()),
      onBroadcast("daravor_bots", (news) => this.#takeFromOthers(readBotStore({ ...persistedForm(this.#state), ...news })), () => void this.#takeShellsCopy()),
    ];
    return () => {
      this.#isLoaded = false;
      ends.forEach((end) => end());
    };
  }

  find(botId: string | null): BotRecord | undefined {
    return this.#state.bots.find(({ id }) => id === botId);
  }

  /** Changes the state without a word to anybody. */
  change(change: Change): void {
    const { activeBotId, bots } = this.#state;
    const changed = change(this.#state);
    this.#isChoiceNew ||= changed.activeBotId !== undefined;
    const next = { ...this.#state, ...changed, ...(this.isBotWindow && { activeBotId }) };
    this.#state = { ...next, bots: noteBotChanges(bots, next.bots) };
  }

  /** Puts a new record in the place of the old one; the others stay the same objects. */
  changeBot(botId: string, change: (bot: BotRecord) => BotRecord): void {
    this.change(({ bots }) => ({
      bots: bots.map((bot) => (bot.id === botId ? { ...change(bot), updatedAt: timeOfChange(bot) } : bot)),
    }));
  }

  /** Puts a new bot first, or in the place of the one that has its id. */
  putBot(bot: BotRecord): void {
    // The owner may bring back what he has deleted.
    if (this.#state.deletedBotIds.includes(bot.id)) this.changeDeleted((ids) => ids.filter((id) => id !== bot.id));
    this.change(({ bots }) => ({ bots: this.find(bot.id) ? bots.map((known) => (known.id === bot.id ? bot : known)) : [bot, ...bots] }));
  }

  /** A bot that comes in while another one answers doesn't take the floor: the rest of the answer would go unheard. */
  activate(botId: string): void {
    if (chatStore.getState().busySessionId === null) this.change(() => ({ activeBotId: botId }));
  }

  /** Which bots are gone. All other changes leave that as it is stored, so no window brings one back that another has deleted. */
  changeDeleted(change: (botIds: readonly string[]) => readonly string[], times: Readonly<Record<string, number>> = {}): void {
    const changed = ({ deletedBotIds, deletedBotsAt }: Pick<PersistedBotStore, "deletedBotIds" | "deletedBotsAt">) =>
      ({ deletedBotIds: change(deletedBotIds), deletedBotsAt: { ...deletedBotsAt, ...times } });
    this.change(changed);
    this.#stored.update((current) => this.#storeOver(current && { ...current, ...changed(current) }));
  }

  taskOf(sessionId: string): ActiveTaskArtifact | null {
    return this.#tasks.find(sessionId);
  }

  isPlannedInChat(checklist: Checklist): boolean {
    return this.#tasks.isPlanned(checklist);
  }

  /** Stores the task with its chat, and tells the subscribers. */
  setTask(task: ActiveTaskArtifact): void {
    this.#tasks.put(task);
    this.#showTask();
  }

  clearTask(sessionId: string): void {
    this.#tasks.remove([sessionId]);
    this.#showTask();
  }

  emit(): void {
    const { activeBotId } = this.#state;
    if (!this.#isPopout && activeBotId !== this.#told.getState().activeBotId) windowStore.write(ownBotKey, activeBotId);
    this.#told.update(this.#state);
  }

  /** Stores all changes and tells the subscribers. Ends when the shell has its copy too. */
  async save(): Promise<void> {
    const shellsCopy = this.persist();
    this.emit();
    await shellsCopy;
  }

  /** The page's store has the state at once, the shell's when this ends. Tells nobody. */
  async persist(): Promise<void> {
    clearTimeout(this.#waitingWrite);
    const isStored = this.#stored.update((current) => this.#storeOver(current));
    if (!isStored) this.#stored.update((current) => withoutExpressions(this.#storeOver(current)));
    this.#isChoiceNew = false;
    if (this.#shellStands !== "known") return void (this.#shellStands = "behind");
    const copy = withUnread(this.#storeOver(this.#stored.getState()), this.#shellsCopy);
    await getShellBridge()?.botMarketSave?.(copy).catch(() => {});
  }

  persistDebounced(ms: number): void {
    clearTimeout(this.#waitingWrite);
    this.#waitingWrite = setTimeout(() => void this.persist(), ms);
  }

  #storeOver(current: PersistedBotStore | null): PersistedBotStore {
    const store = persistedForm(this.#state);
    if (!current) return store;
    const activeBotId = this.#isChoiceNew && !this.#isPopout ? store.activeBotId : current.activeBotId;
    const { deletedBotIds, deletedBotsAt } = current;
    return { ...store, activeBotId, deletedBotIds, deletedBotsAt, bots: withoutDeleted(mergeBots(store.bots, current.bots), deletedBotIds) };
  }

  #taskOnScreen(): ActiveTaskArtifact | null {
    return this.taskOf(chatStore.getState().activeSessionId);
  }

  #showTask(): void {
    const activeTaskArtifact = this.#taskOnScreen();
    if (activeTaskArtifact === this.#state.activeTaskArtifact) return;
    this.change(() => ({ activeTaskArtifact }));
    this.emit();
  }

  #takeOver(store: PersistedBotStore): void {
    // Every window with chats has an active bot of its own.
    const { activeBotId, ...shared } = store;
    const next = { ...shared, ...(isPanelWindow() && { activeBotId }), bots: withoutDeleted(mergeBots(this.#state.bots, store.bots), store.deletedBotIds) };
    const names = Object.keys(next) as (keyof PersistedBotStore)[];
    if (names.every((name) => next[name] === this.#state[name])) return;
    this.change(() => next);
    this.emit();
  }

  /** Brings back the bots where this browser is new, or had no room for them. */
  async #takeShellsCopy(): Promise<void> {
    this.#shellsCopy = readBotStore(await outlastHost(async () => getShellBridge()?.botMarketLoad?.()).catch(() => null));
    const isBehind = this.#shellStands === "behind";
    this.#shellStands = "known";
    this.#takeFromOthers(this.#shellsCopy);
    if (isBehind) await this.persist();
  }

  #takeFromOthers(store: PersistedBotStore | null): void {
    if (!store) return;
    this.#followOtherBrowsers(store);
    this.#takeOver({ ...persistedForm(this.#state), bots: store.bots, gameProfiles: mergeGameProfiles(this.#state.gameProfiles, store.gameProfiles) });
  }

  /** In another one, the owner may have deleted a bot that this one still has, or made one again that he has deleted here. */
  #followOtherBrowsers({ bots, deletedBotIds, deletedBotsAt: times }: PersistedBotStore): void {
    const own = this.#state;
    const gone = deletedBotIds.filter((id) => !own.deletedBotIds.includes(id) && (times[id] ?? 0) > (this.find(id)?.updatedAt ?? 0));
    const back = bots.filter(({ id, updatedAt = 0 }) => updatedAt > (own.deletedBotsAt[id] ?? Infinity)).map(({ id }) => id);
    if (gone.length + back.length > 0) this.changeDeleted((ids) => [...new Set([...ids, ...gone])].filter((id) => !back.includes(id)), times);
  }
}

/** Of two copies the newer one is kept, so no two changes may have the same time. */
export function timeOfChange({ updatedAt = 0 }: Pick<BotRecord, "updatedAt"> = {}): number {
  return Math.max(Date.now(), updatedAt + 1);
}

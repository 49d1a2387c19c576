import {
  addBotDbChanges, mergeEntries, noBotDbChanges, type BotDbChanges, type BotDbRecordEntry, type BotDbStore, type BotUiStateEntry,
} from "#common/bots/bot-database.ts";
import type { Outcome } from "#common/operations/operation-types.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { keyValueStore } from "#platform/storage/key-value-store.ts";
import { onBroadcast, sendBroadcast, windowId } from "#platform/windows/broadcast.ts";
import { changeDocument, readDocument } from "./bot-documents.ts";
import type { BotRecordsStore } from "./bot-records-store.ts";

const copyKey = "daravor_bot_db_v1";
/** The page's store holds a few millions of them, and the settings need it. */
const longestCopy = 200_000;
const shortestWaitMs = 400;
/** An app may bring thousands of records in, each with a message of its own. */
const pauseMs = 50;
const retryMs = 5_000;
/** In characters. The host ends the connection over a message that is far too long, and the next try would end it again. */
const longestPiece = 8_000_000;

/**
 * How that lasts which bots keep. Each change goes to the other windows and to the host at once. The browser's own copies, for
 * when there is no host, are written whole: soon after the first change, but the more seldom the longer it takes.
 */
export class BotDbSaving {
  readonly #records: BotRecordsStore;
  #changes = noBotDbChanges();
  #saving: Promise<Outcome> | undefined;
  #saved: Promise<Outcome> = Promise.resolve({ ok: true });
  #copying: Promise<Outcome> | undefined;
  #waitMs = shortestWaitMs;
  #lastSaveAt = -Infinity;

  constructor(records: BotRecordsStore) {
    this.#records = records;
  }

  /** Brings what is stored, and follows what other windows change. */
  async start(): Promise<void> {
    const records = this.#records;
    onBroadcast("daravor_bot_db", ({ from, changes }) => {
      if (from === windowId) return;
      records.takeOver(changes);
      this.#followPrivacy(changes);
    }, () => void readHost().then((hosts) => records.takeOver(hosts)));
    addEventListener("pagehide", () => {
      if (this.#saving) void this.#save();
      if (this.#copying) this.#copyToPageStore();
    });

    records.takeOver(readPageStore());
    const root = await readDocument("root");
    if (root.ok) records.takeOver(root.value);
    const hosts = await readHost();
    if (!hosts) return;
    records.takeOver(hosts);
    this.#followPrivacy(hosts);
    this.keep(missingIn(hosts, records.store));
  }

  keep(changes: Partial<BotDbChanges>): void {
    addBotDbChanges(this.#changes, changes);
    if (this.#saving) return;
    const restMs = this.#lastSaveAt + pauseMs - performance.now();
    const rested = restMs > 0 ? new Promise<void>((resolve) => setTimeout(resolve, restMs)) : Promise.resolve();
    this.#saving = rested.then(() => this.#save());
    this.#saved = this.#saving;
  }

  /** Finishes when all changes so far outlast a crash, or can't at the moment. */
  whenSaved(): Promise<Outcome> {
    return this.#saved;
  }

  async #save(): Promise<Outcome> {
    const changes = this.#changes;
    this.#changes = noBotDbChanges();
    this.#saving = undefined;
    this.#lastSaveAt = performance.now();
    if (Object.values(changes).every((entries) => Object.keys(entries).length === 0)) return { ok: true };
    const pieces = inPieces(changes);
    for (const piece of pieces) sendBroadcast("daravor_bot_db", { from: windowId, changes: piece });
    const copied = this.#copySoon();
    const write = getShellBridge()?.writeLocalBotDb;
    if (!write) return copied;
    let saved: Outcome = { ok: true };
    for (const data of pieces) if (saved.ok) saved = await write({ data }).catch(asFailure);
    if (!saved.ok) {
      console.error("[DaraVor Bots] the host could not save what a bot keeps; the studio tries again.", saved.error);
      setTimeout(() => this.keep(this.#asTheyAreNow(changes)), retryMs);
    }
    return saved;
  }

  /** Entries tell by their time which is newer; the owner's word on privacy has none. */
  #asTheyAreNow(changes: BotDbChanges): BotDbChanges {
    const { localOnlyPrivacyByKey: now } = this.#records.store;
    const privacy = Object.keys(changes.localOnlyPrivacyByKey).map((key) => [key, now[key] ?? false] as const);
    return { ...changes, localOnlyPrivacyByKey: Object.fromEntries(privacy) };
  }

  /** The last word counts, while copies can only add that something stays on this device. */
  #followPrivacy({ localOnlyPrivacyByKey }: Pick<BotDbStore, "localOnlyPrivacyByKey">): void {
    Object.assign(this.#records.store.localOnlyPrivacyByKey, localOnlyPrivacyByKey);
  }

  #copySoon(): Promise<Outcome> {
    this.#copying ??= new Promise((resolve) => setTimeout(resolve, this.#waitMs)).then(() => this.#copy());
    return this.#copying;
  }

  async #copy(): Promise<Outcome> {
    this.#copying = undefined;
    const startedAt = performance.now();
    const isCopied = this.#copyToPageStore();
    const copied = await changeDocument("root", (stored) => {
      // Other windows have told of what they have changed in its privacy.
      this.#records.takeOver({ ...(stored as Partial<BotDbStore> | undefined), localOnlyPrivacyByKey: {} });
      return this.#records.store;
    });
    this.#waitMs = Math.max(shortestWaitMs, 10 * (performance.now() - startedAt));
    return isCopied || copied.ok ? { ok: true } : copied;
  }

  #copyToPageStore(): boolean {
    const { store } = this.#records;
    const atLeast = Object.values(store.collections).reduce((length, { searchText }) => length + searchText.length, 0);
    const text = atLeast < longestCopy ? JSON.stringify(store) : "";
    if (text && text.length < longestCopy) return keyValueStore.write(copyKey, text);
    if (keyValueStore.read(copyKey) !== null) keyValueStore.remove(copyKey);
    return false;
  }
}

function readPageStore(): unknown {
  try {
    return JSON.parse(keyValueStore.read(copyKey) ?? "null");
  } catch {
    return null;
  }
}

function inPieces(changes: BotDbChanges): BotDbChanges[] {
  let piece = noBotDbChanges();
  let length = 0;
  const pieces = [piece];
  for (const [part, entries] of Object.entries(changes)) {
    for (const [key, entry] of Object.entries(entries)) {
      const entryLength = JSON.stringify(entry).length;
      if (length > 0 && length + entryLength > longestPiece) {
        pieces.push((piece = noBotDbChanges()));
        length = 0;
      }
      length += entryLength;
      addBotDbChanges(piece, { [part]: { [key]: entry } });
    }
  }
  return pieces;
}

async function readHost(): Promise<BotDbStore | null> {
  const read = await getShellBridge()?.readLocalBotDb?.().catch(asFailure);
  return read?.ok ? read.data : null;
}

/** What only the browser has, as after a crash of the host. */
function missingIn(hosts: BotDbStore, { uiStates, collections }: BotDbStore): Partial<BotDbChanges> {
  return { uiStates: newerThan(hosts.uiStates, uiStates), collections: newerThan(hosts.collections, collections) };
}

function newerThan<Entry extends BotUiStateEntry | BotDbRecordEntry>(known: Readonly<Record<string, Entry>>, entries: Readonly<Record<string, Entry>>): Record<string, Entry> {
  return Object.fromEntries(Object.entries(entries).filter(([key, entry]) => {
    const theirs = known[key];
    return !theirs || mergeEntries(theirs, entry) !== theirs;
  }));
}

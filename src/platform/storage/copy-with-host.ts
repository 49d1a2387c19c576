import { z } from "zod";
import { createId } from "#common/ids.ts";
import { isOwnersKey } from "#common/stored/owners-keys.ts";
import { parseJson } from "#common/text/parse-json.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { runStepWithTimeout } from "#common/run-with-timeout.ts";
import { getShellBridge } from "../shell/shell-bridge.ts";
import { observable } from "../state/observable.ts";
import { keyValueStore } from "./key-value-store.ts";
import { findOwnersNews, ownersNumberKey, saveOwners, takeAllNews } from "./owners-store.ts";

const stampKey = "daravor_store_stamp_v1";
const stampSchema = z.object({ browserId: z.string(), lastChangeAt: z.number() });
/** The host has the chats and what bots keep anyway, and each browser its own way in and its own loudspeaker. */
const hostsOwnKeys = ["daravor_chat_sessions_v1/", "daravor_unsaved_chats_v1/", "daravor_bot_db_v1", "daravor_host_pass", "vyra_global_audio_turn_mutex", ownersNumberKey];
/** The host has just said that it is there, so a late answer only means a busy machine. Without it, settings would be lost for good. */
const hostCopyPatienceMs = 20_000;
const retryMs = 5_000;

/** Why the host can't keep what is chosen at the moment; null while all is well. */
export const copyTrouble = observable<string | null>(null);

const waitingKeys = new Set<string>();
// Over plain HTTP, as on a phone, browsers make no better ids.
let browserId: string = createId("browser", 8);

/** The same in all windows of this browser, once they copy their store with the host. */
export function getBrowserId(): string {
  return browserId;
}

/**
 * Browsers write the page's store to the disk about once a minute, and a crash takes what came since. So the host gets
 * a copy of each change at once, and this brings back what the browser has lost, with what others have changed of the owner's.
 * Before anything reads the store.
 */
export async function copyStoreWithHost(): Promise<void> {
  const find = getShellBridge()?.pageStoreFindLost;
  if (!find) return;
  const stamp = readStamp();
  browserId = stamp?.browserId ?? browserId;
  const lastChangeAt = stamp?.lastChangeAt ?? null;
  const findBoth = () => Promise.all([find({ browserId, lastChangeAt }), findOwnersNews()]);
  const found = await runStepWithTimeout(findBoth, { timeoutMs: hostCopyPatienceMs });
  const [lost, news] = found.ok ? found.value : [{}, null];
  for (const [key, text] of Object.entries(lost)) {
    // Of these, a copy from an older version only helps who has none.
    if (isOwnersKey(key) && (text === null || keyValueStore.read(key) !== null)) continue;
    if (text === null) keyValueStore.remove(key);
    else keyValueStore.write(key, text);
  }
  if (news) takeAllNews(news);
  stampChange();
  keyValueStore.followOwnChanges(copySoon);
}

export function copySoon(key: string): void {
  if (key === stampKey || isHostsOwn(key)) return;
  if (waitingKeys.size === 0) queueMicrotask(() => void copyChanges());
  waitingKeys.add(key);
}

export function isHostsOwn(key: string): boolean {
  return hostsOwnKeys.some((start) => key.startsWith(start));
}

async function copyChanges(): Promise<void> {
  const keys = [...waitingKeys];
  waitingKeys.clear();
  const textsOf = (some: readonly string[]) => Object.fromEntries(some.map((key) => [key, keyValueStore.read(key)]));
  const browsers = keys.filter((key) => !isOwnersKey(key));
  try {
    if (browsers.length > 0) await getShellBridge()?.pageStoreSave?.({ browserId, changedAt: stampChange(), texts: textsOf(browsers) });
    await saveOwners(keys.filter(isOwnersKey));
    copyTrouble.update(null);
  } catch (error) {
    console.error("[DaraVor Storage] the host could not copy a change; the studio tries again.", error);
    copyTrouble.update(reasonOf(error));
    setTimeout(() => {
      for (const key of keys) waitingKeys.add(key);
      void copyChanges();
    }, retryMs);
  }
}

/** The browser stores this together with the change, so it tells later whether that is lost. */
function stampChange(): number {
  const lastChangeAt = Math.max(Date.now(), (readStamp()?.lastChangeAt ?? 0) + 1);
  keyValueStore.write(stampKey, JSON.stringify({ browserId, lastChangeAt }));
  return lastChangeAt;
}

function readStamp(): z.infer<typeof stampSchema> | undefined {
  return stampSchema.safeParse(parseJson(keyValueStore.read(stampKey) ?? "")).data;
}

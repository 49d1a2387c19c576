import type { OwnersStoreNews } from "#common/operations/owners-store-operations.ts";
import { mergeTexts } from "#common/stored/merge-copies.ts";
import { ownersKeys } from "#common/stored/owners-keys.ts";
import { getShellBridge } from "../shell/shell-bridge.ts";
import { keyValueStore } from "./key-value-store.ts";

/** Here stands up to which of the changes that the host counts this browser has missed none. */
export const ownersNumberKey = "daravor_owners_number_v1";

/** What other browsers have changed of the owner's since the last that this one knows. Null without a host. */
export async function findOwnersNews(since = Number(keyValueStore.read(ownersNumberKey))): Promise<OwnersStoreNews | null> {
  const news = await getShellBridge()?.ownersStoreFind?.({ since });
  // The owner may have put back an older copy of the host's data.
  return news && news.number < since ? findOwnersNews(0) : (news ?? null);
}

/** What the host has found since this browser asked last. */
export function takeAllNews({ number, texts }: OwnersStoreNews): void {
  takeOwnersNews({ texts });
  if (String(number) !== keyValueStore.read(ownersNumberKey)) keyValueStore.write(ownersNumberKey, String(number));
}

/** What was changed last stands, here or there. After a break in the line, this may come before what was missed. */
export function takeOwnersNews({ texts }: Pick<OwnersStoreNews, "texts">): void {
  for (const [key, text] of Object.entries(texts)) {
    const own = keyValueStore.read(key);
    const merged = own === null ? text : mergeTexts(own, text);
    if (merged !== own) keyValueStore.takeOver(key, merged);
  }
}

export async function saveOwners(keys: readonly string[]): Promise<void> {
  const texts = Object.fromEntries(keys.flatMap((key) => {
    const text = keyValueStore.read(key);
    return text === null ? [] : [[key, text]];
  }));
  if (Object.keys(texts).length === 0) return;
  const changedByOthers = await getShellBridge()?.ownersStoreSave?.(texts);
  if (changedByOthers) takeOwnersNews(changedByOthers);
}

/** All that this browser has of the owner's. */
export function storedOwnersKeys(): string[] {
  return ownersKeys.flatMap((key) => [key, ...keyValueStore.keysBelow(key)]);
}

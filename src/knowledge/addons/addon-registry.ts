import type { DBSchema } from "idb";
import { z } from "zod";
import { entriesOf } from "#common/stored/entries.ts";
import { indexedStore } from "#platform/storage/indexed-store.ts";
import { moveToList } from "#platform/storage/move-to-list.ts";
import { storedList } from "#platform/storage/stored-list.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import type { AddonSchema } from "./addon-types.ts";
import { builtInAddons } from "./built-in-addons.ts";
import { normalizeAddonSchema, type AddonRecord } from "./normalize-addon-schema.ts";

interface RegistryDatabase extends DBSchema {
  schemas: { key: string; value: AddonSchema };
}

/** Thousands of these would fill the page's small store, and then no setting could be saved. */
const store = indexedStore<RegistryDatabase>({
  name: "vyra_hive_cached_addon_schemas_v1",
  version: 1,
  upgrade: (database) => void database.createObjectStore("schemas", { keyPath: "addon_id" }),
});
const mostSchemas = 3000;

/** Those that the owner has made callable himself. They are few, and have to be in all his windows and browsers at once. */
const ownAddonSchema = z.unknown().transform(normalizeAddonSchema).pipe(z.custom<AddonRecord>((record) => record !== null));
const ownAddons = storedList<AddonRecord>({ key: "daravor_own_addons_v1", schema: ownAddonSchema, idOf });
const ofThisBrowser = storedRecord<readonly AddonRecord[]>({ key: "daravor_own_addon_schemas_v1", schema: entriesOf(ownAddonSchema), initial: [] });

export function shareOwnAddons(): void {
  moveToList(ofThisBrowser, ownAddons, idOf);
}

let registry: readonly AddonSchema[] = inOrder(builtInAddons);
let takenOwn: readonly AddonRecord[] = [];
let loading: Promise<void> | undefined;

/** All services that the studio knows, those that can be called first. Another list after each change. */
export function listAddonSchemas(): readonly AddonSchema[] {
  const own = ownAddons.getState();
  // Another window may have removed one.
  if (own !== takenOwn) registry = withRecords(withoutIds(takenOwn.map(idOf).filter((id) => !own.map(idOf).includes(id))), own);
  takenOwn = own;
  return registry;
}

/** The owner has added it with a document of its calls. */
export function isOwnAddon(id: string): boolean {
  return ownAddons.getState().some((schema) => idOf(schema) === id);
}

export function addOwnAddon(schema: AddonSchema): void {
  mergeAddonSchemas([schema]);
  ownAddons.update((others) => [...others.filter(({ addon_id: id }) => id !== schema.addon_id), schema]);
}

export function removeOwnAddon(removedId: string | undefined): void {
  if (removedId === undefined) return;
  ownAddons.update((others) => others.filter(({ addon_id: id }) => id !== removedId));
  registry = withoutIds([removedId]);
  void store.run((database) => database.delete("schemas", removedId));
}

/** Brings back what earlier runs have heard of. */
export function loadAddonRegistry(): Promise<void> {
  loading ??= store.run((database) => database.getAll("schemas")).then((read) => {
    const meanwhile = registry.filter((schema) => !builtInAddons.includes(schema));
    registry = withRecords(builtInAddons, [...(read.ok ? read.value : []), ...meanwhile]);
  });
  return loading;
}

/**
 * Takes in schemas of a source that the owner trusts: a later one's fields win, but none loses the calls that are known of
 * it. Those of the exchange come by `mergeHiveAddonSchemas`.
 */
export function mergeAddonSchemas(incoming: readonly unknown[]): readonly AddonSchema[] {
  const records = incoming.flatMap((record) => normalizeAddonSchema(record) ?? []);
  const before = registry;
  registry = withRecords([...builtInAddons, ...before], records);
  if (records.length > 0) keep(new Set(records.map(({ addon_id: id }) => id)), before);
  return registry;
}

function idOf({ addon_id: id }: AddonRecord): string {
  return id;
}

/** What the studio knows of such a service by itself stays. */
function withoutIds(removed: readonly string[]): AddonSchema[] {
  const isRemoved = ({ addon_id: id }: AddonSchema) => removed.includes(id);
  return inOrder([...builtInAddons.filter(isRemoved), ...registry.filter((schema) => !isRemoved(schema))]);
}

function withRecords(known: readonly AddonSchema[], records: readonly AddonRecord[]): AddonSchema[] {
  const byId = new Map(known.map((schema) => [schema.addon_id, schema]));
  for (const record of records) byId.set(record.addon_id, combine(byId.get(record.addon_id), record));
  return inOrder([...byId.values()]).slice(0, mostSchemas);
}

function combine(known: AddonSchema | undefined, { aliases = [], endpointsJson = [], ...fields }: AddonRecord): AddonSchema {
  return {
    name: fields.addon_id, category: "", domain: "", auth_mode: "", oauth_portal_url: "", grok_subtitle: "", description: "",
    agent_tools_json: [], item_kind: "addon", ...known, ...fields,
    aliases: [...new Set([...(known?.aliases ?? []), ...aliases])],
    endpointsJson: endpointsJson.length > 0 ? endpointsJson : (known?.endpointsJson ?? []),
  };
}

function inOrder(schemas: readonly AddonSchema[]): AddonSchema[] {
  return [...schemas.filter(isExecutable), ...schemas.filter((schema) => !isExecutable(schema))];
}

export function isExecutable({ endpointsJson }: AddonSchema): boolean {
  return endpointsJson.length > 0;
}

/** Writes only what has changed: other windows keep theirs in the same place. */
function keep(changedIds: ReadonlySet<string>, before: readonly AddonSchema[]): void {
  const known = new Set(registry.map(({ addon_id: id }) => id));
  const changed = registry.filter(({ addon_id: id }) => changedIds.has(id));
  const dropped = before.filter(({ addon_id: id }) => !known.has(id));
  void store.run(async (database) => {
    const { store: schemas, done } = database.transaction("schemas", "readwrite");
    await Promise.all([
      ...changed.map((schema) => schemas.put(schema)), ...dropped.map(({ addon_id: id }) => schemas.delete(id)), done,
    ]);
  });
}

import { keyValueStore } from "#platform/storage/key-value-store.ts";
import { listAddonSchemas, loadAddonRegistry } from "../addons/addon-registry.ts";
import { builtInAddons } from "../addons/built-in-addons.ts";
import { mergeHiveAddonSchemas } from "../addons/merge-hive-addons.ts";
import { listStoredPlaybooks } from "../playbooks/playbook-store.ts";
import { addCodeBlueprints, addFrameworkDocs } from "./code-knowledge-cache.ts";
import { hiveBreaker } from "./hive-breaker.ts";
import { hiveFetch } from "./hive-client.ts";
import { flushHiveOutbox } from "./hive-outbox.ts";
import { ensureHiveSession } from "./hive-session.ts";
import { recallRecipes, takeInRecipes } from "./incoming/kept-recipes.ts";
import { takeInPlaybooks } from "./incoming/take-in-playbooks.ts";

const lastSyncKey = "vyra_hive_bootstrap_last_sync_ts_v1";
const packMs = 3_800;
/** With fewer of them, this installation begins anew. */
const fewestPlaybooks = 50;

let pull: Promise<void> | null = null;

/** Brings what has changed in the exchange since the last time, and sends what waits. Never rejects. */
export function syncHiveBootstrapPack(): Promise<void> {
  pull ??= pullPack()
    .catch((error: unknown) => console.error("[DaraVor Deva] The exchange's news could not be taken in.", error))
    // Also while the exchange is away: that counts what waits.
    .then(() => flushHiveOutbox())
    .then(() => {})
    .finally(() => (pull = null));
  return pull;
}

/** Begins anew with the exchange that the owner has just chosen. Finishes when it has answered, or won't. */
export async function meetExchange(): Promise<void> {
  // What is under way still asks the last one, which counts its own time.
  await Promise.all([pull, hiveBreaker.probeHealthNow()]);
  keyValueStore.remove(lastSyncKey);
  if (await hiveBreaker.probeHealthNow()) void syncHiveBootstrapPack();
}

async function pullPack(): Promise<void> {
  const [recipes] = await Promise.all([recallRecipes(), loadAddonRegistry(), ensureHiveSession()]);
  const since = recipes === null || knowsLittle() ? 0 : Number(keyValueStore.read(lastSyncKey)) || 0;
  const pack = await hiveFetch(`/api/hive/bootstrap-pack?since=${since}&includeExecutable=1&limit=300`, {}, { timeoutMs: packMs });
  if (pack?.["ok"] !== true) return;
  await takeInRecipes(pack["systemPlaybooks"], since > 0 && recipes ? recipes : []);
  if (Array.isArray(pack["addonSchemas"])) mergeHiveAddonSchemas(pack["addonSchemas"]);
  takeInPlaybooks(pack["playbooks"]);
  addCodeBlueprints(pack["codeBlueprints"]);
  addFrameworkDocs(pack["frameworkDocs"]);
  if (pack["syncedAt"]) keyValueStore.write(lastSyncKey, String(pack["syncedAt"]));
}

function knowsLittle(): boolean {
  const builtIn = new Set(builtInAddons.map(({ addon_id: id }) => id));
  return listAddonSchemas().every(({ addon_id: id }) => builtIn.has(id))
    || listStoredPlaybooks().filter(({ source }) => source === "hive_vault").length < fewestPlaybooks;
}
